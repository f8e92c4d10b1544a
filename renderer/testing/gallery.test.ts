/** Looks at the gallery in a real browser, for what only a drawn page can show. */
import puppeteer, { type Browser, type Page } from "puppeteer-core";
import { createServer, type ViteDevServer } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { findBrowser } from "#desktop/find-browser.ts";

let server: ViteDevServer;
let browser: Browser;
let page: Page;
beforeAll(async () => {
  server = await createServer({ logLevel: "error", server: { port: 0, hmr: false, watch: null } });
  await server.listen();
  browser = await puppeteer.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  });
  page = await browser.newPage();
  await page.setViewport({ width: 1280, height: 600 });
  await page.emulateMediaFeatures([{ name: "prefers-reduced-motion", value: "reduce" }]);
  await page.goto(`${server.resolvedUrls!.local[0]}testing/gallery.html`);
  await page.waitForSelector(".gallery");
});
afterAll(async () => {
  await browser?.close();
  await server?.close();
});

const isInWindow = (selector: string) =>
  page.$eval(selector, (element) => {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight;
  });

test("Every word and icon stands out from what lies behind it", async () => {
  expect(await page.evaluate(findFaintWords)).toEqual([]);
});

test.each(["start", "end"] as const)(
  "Menus and tips have room when their button is at the %s of the window",
  async (block) => {
    const scrollTo = (selector: string) =>
      page.$eval(selector, (button, at) => button.scrollIntoView({ block: at }), block);
    await scrollTo(".ui-menu__trigger");
    await page.focus(".ui-menu__trigger");
    await page.keyboard.press("ArrowDown");
    expect(await isInWindow(".ui-menu__list")).toBe(true);
    await page.keyboard.press("Escape");

    await scrollTo(".ui-infotip__btn");
    await page.focus(".ui-infotip__btn");
    expect(await isInWindow(".ui-infotip:focus-within .ui-infotip__bubble")).toBe(true);
  },
);

test("A long dialog fits a low window, keeps its buttons in sight, and Tab stays inside", async () => {
  await page.locator("button::-p-text(Hộp thoại dài)").click();
  expect([await isInWindow(".ui-modal"), await isInWindow(".ui-dialog__footer button")]).toEqual([true, true]);
  await page.keyboard.down("Shift");
  await page.keyboard.press("Tab");
  await page.keyboard.up("Shift");
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Đóng");
  await page.keyboard.press("Tab");
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe("INPUT");
});

/** Runs in the page. What is inactive may be faint. */
function findFaintWords() {
  const canvas = document.createElement("canvas").getContext("2d", { willReadFrequently: true })!;
  type Colour = number[];
  /** Any colour of a stylesheet as red, green, blue and alpha. */
  const read = (colour: string): Colour => {
    canvas.clearRect(0, 0, 1, 1);
    canvas.fillStyle = colour;
    canvas.fillRect(0, 0, 1, 1);
    return [...canvas.getImageData(0, 0, 1, 1).data];
  };
  const lay = (top: Colour, under: Colour) => under.map((value, i) => value + ((top[i]! - value) * top[3]!) / 255);
  const behind = (element: Element | null): Colour =>
    element ? lay(read(getComputedStyle(element).backgroundColor), behind(element.parentElement)) : [255, 255, 255];
  const light = (colour: Colour) => {
    const [r, g, b] = colour.map((v) => (v / 255 <= 0.03928 ? v / 255 / 12.92 : ((v / 255 + 0.055) / 1.055) ** 2.4));
    return 0.2126 * r! + 0.7152 * g! + 0.0722 * b! + 0.05;
  };
  return [...document.querySelectorAll("body *")].flatMap((element) => {
    const isIcon = element.matches(".ui-icon");
    const hasWords = [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim());
    const inactive = element.closest(":disabled, [aria-disabled], label:has(:disabled)");
    if ((!isIcon && !hasWords) || inactive) return [];
    const back = behind(element);
    const [one, other] = [light(back), light(lay(read(getComputedStyle(element).color), back))];
    const contrast = Math.max(one, other) / Math.min(one, other);
    return contrast < (isIcon ? 3 : 4.5) ? [`${element.outerHTML.slice(0, 80)}: ${contrast.toFixed(2)}`] : [];
  });
}
