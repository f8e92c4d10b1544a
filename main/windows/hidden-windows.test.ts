/*
 * Drives a real browser through the services that work with hidden windows: printing, slide
 * pictures, deck checks and the page window. One browser and one temporary folder serve the whole
 * run, and each test writes its pages into that folder before it loads them. Some files are used
 * again further down, so the order of the tests counts. Hangs and crashes are brought about on
 * purpose, to see how waiting calls end and that other windows go on.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { findBrowser } from "#desktop/find-browser.ts";
import { HiddenWindows } from "#desktop/hidden-windows.ts";
import { openDeckCheckWindow } from "./deck-check-window.ts";
import { openPageWindow } from "./page-window.ts";
import { PrintServices, printTimeoutText } from "./print-services.ts";

let folder: string;
let windows: HiddenWindows;
let services: ReturnType<typeof PrintServices>;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "hidden-"));
  // The profile lies inside the temporary folder, so removing the folder removes it too.
  windows = HiddenWindows({ executable: findBrowser(), profile: join(folder, "browser") });
  // The script that measures texts is replaced by a call such as `boxes(0)`, which the test's own
  // page defines.
  services = PrintServices({ open: windows.open, textBoxScript: (slide) => `boxes(${slide})` });
});
afterAll(async () => {
  // The browser has to end first, as it keeps files of its profile open; the retries cover files
  // that are released a little late.
  await windows.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

/**
 * Without the doctype the page would be laid out in quirks mode, and without the charset the
 * Vietnamese letters could be misread. A name used twice overwrites the earlier page.
 */
async function file(name: string, html: string) {
  await writeFile(join(folder, name), `<!doctype html><meta charset="utf-8">${html}`);
  return join(folder, name);
}

/**
 * Cuts out a single pixel and drops its alpha, which leaves three numbers: red, green, blue.
 */
const pixel = async (png: Uint8Array, left: number, top: number) => [
  ...(await sharp(png).extract({ left, top, width: 1, height: 1 }).removeAlpha().raw().toBuffer()),
];

test("a document is printed with its own page size, and a deck tells its number of pages", async () => {
  const path = await file(
    "print.html",
    "<style>@page { size: 100mm 50mm } p { break-after: page }</style><p>một<p>hai",
  );
  // With no `ready` expression nobody tells the number of pages, so `pages` is null although the
  // PDF has two.
  const { pdf, pages } = await services.printToPdf(path);
  const text = Buffer.from(pdf).toString("latin1");
  // The `\b` keeps `/Type /Pages`, the node above the pages, out of the count. Latin-1 turns each
  // byte into one character, so binary parts do no harm to the search.
  expect([text.slice(0, 5), text.match(/\/Type \/Page\b/g)?.length, pages]).toEqual(["%PDF-", 2, null]);
  // Points: 283 × 142 are 100 × 50 mm.
  const size = /\/MediaBox \[0 0 (\S+) (\S+)\]/
    .exec(text)!
    .slice(1)
    .map((points) => Math.round(Number(points)));
  // At 72 points to 25.4 mm the sides are 283.46 and 141.73, hence the rounding.
  expect(size).toEqual([283, 142]);
  // `value` is source text that the page evaluates, so `'12'` with its quotes arrives as a string
  // and 12 as a number.
  const ready = async (value: string) =>
    (await services.printToPdf(path, { ready: `Promise.resolve(${value})` })).pages;
  // The number is the page's own word, not counted from the PDF: 12 is passed on for a document of
  // two pages. A fraction, a number as large as 10001 and a string each become null instead of
  // failing the print.
  expect([await ready("12"), await ready("12.5"), await ready("10001"), await ready("'12'")]).toEqual([
    12,
    null,
    null,
    null,
  ]);
  // When `ready` rejects there is no PDF, and the page's message reaches the caller.
  await expect(services.printToPdf(path, { ready: "Promise.reject(new Error('no'))" })).rejects.toThrow("no");
});

test("slides are photographed at 1920 × 1080 in their final state, with their measured texts", async () => {
  // One well-formed box, which has to come back unchanged, down to its runs.
  const box = {
    x: 1,
    y: 2,
    w: 3,
    h: 4,
    indent: 0,
    lh: 5,
    align: "l",
    runs: [{ t: "một", px: 9, color: "000000", font: "A", b: true }],
  };
  // Slide 0 is red and slide 1 blue, counted from zero. Slide 0 reports the good box and a
  // malformed one, slide 1 reports null instead of a list.
  const path = await file(
    "deck.html",
    `<body style="margin:0"><script>
    LX = { ready: Promise.resolve(2), showFinal: async (n) => { document.body.style.background = ["#ff0000", "#0000ff"][n]; } };
    boxes = (n) => n === 0 ? [${JSON.stringify(box)}, { x: "1" }] : null;
  </script>`,
  );
  const { images, texts } = await services.captureSlides(path, 2);
  // The malformed box is dropped without losing its neighbour, and null becomes an empty list, so
  // there is one list of texts for each slide.
  expect(texts).toEqual([[box], []]);
  for (const image of images)
    expect(await sharp(image).metadata()).toMatchObject({ format: "png", width: 1920, height: 1080 });
  // The far corner of the first picture shows that the colour fills the whole area; the blue of
  // the second shows that each picture was taken after its own `showFinal`.
  expect([await pixel(images[0]!, 1919, 1079), await pixel(images[1]!, 0, 0)]).toEqual([
    [255, 0, 0],
    [0, 0, 255],
  ]);
  expect(await services.captureSlides(path, 0)).toEqual({ images: [], texts: [] });
});

test("figures become pictures of twice their size; one that is broken is left out", async () => {
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10"><rect width="10" height="10" fill="#0f0"/></svg>';
  // Sizes become whole CSS pixels, at least one, before they are doubled: 100.4 gives 100 and then
  // 200, 0.2 gives 1 and then 2.
  const figures = [
    { svg, w: 100.4, h: 0.2 },
    { svg: "<svg", w: 10, h: 10 },
    { svg, w: 1700, h: 1000 },
  ];
  const [flat, broken, large] = await services.rasterizeSvgs(figures);
  // A broken figure leaves empty bytes in its place, so the results still match the figures by
  // index.
  expect(broken).toHaveLength(0);
  expect(await sharp(flat).metadata()).toMatchObject({ format: "png", width: 200, height: 2 });
  expect(await sharp(large).metadata()).toMatchObject({ width: 3400, height: 2000 });
  // This is the middle of the picture. A square viewBox keeps its shape in a wide figure, so the
  // left and right edges may stay uncovered.
  expect(await pixel(large!, 1700, 1000)).toEqual([0, 255, 0]);
  expect(await services.rasterizeSvgs([])).toEqual([]);
});

test("a call that hangs ends after a minute, and its page with it", async () => {
  const path = await file("hang.html", "");
  // Just these two are faked; talking to the browser needs the other timers and real input and
  // output to go on.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const printed = services.printToPdf(path, { ready: "new Promise(() => {})" });
    // The expectation is attached before the clock moves, or the rejection would come while nobody
    // handles it.
    const failed = expect(printed).rejects.toThrow(printTimeoutText);
    await vi.advanceTimersByTimeAsync(60_000);
    await failed;
  } finally {
    // Restored even after a failure, as later tests wait for real time.
    vi.useRealTimers();
  }
});

test("a deck page in an endless loop is ended by force and leaves the others alone; storage is not shared", async () => {
  const open = openDeckCheckWindow(windows.open);
  const [hung, fine] = [await open(), await open()];
  await fine.load(await file("fine.html", "<script>localStorage.secret = 1</script>"));
  // Not awaited, because the loop keeps the page from finishing. The `catch` is attached at once,
  // so that the rejection has a handler when the window is ended.
  const loading = hung.load(await file("loop.html", "<script>for (;;);</script>")).catch(() => "gone");
  // `String` is needed because a window object could not come back as JSON; a refused pop-up gives
  // "null".
  const facts =
    "[innerWidth, innerHeight, isSecureContext, String(open('about:blank')), confirm(), Notification.permission]";
  expect(await fine.evaluate(facts)).toEqual([1600, 900, true, "null", false, "denied"]);
  hung.crash();
  hung.destroy();
  expect(await loading).toBe("gone");
  // Another window still opens, so the crash ended one page and not the browser.
  const next = await open();
  await next.load(join(folder, "fine.html"));
  // The first test left `print.html` in the same folder, so it is there to be read; even a
  // neighbouring file is refused.
  expect(await fine.evaluate("fetch('print.html').then(() => 'read', () => 'refused')")).toBe("refused");
  fine.destroy();
  next.destroy();
});

test("a deck page whose process dies has hung: it never answers", async () => {
  const window = await windows.open({ width: 9, height: 9 });
  // The opener hands over the window made above, so the test can crash it and watch its `ended`
  // directly.
  const deck = await openDeckCheckWindow(async () => window)();
  const answered = vi.fn();
  // The same function takes success and failure, so either kind of answer would be noticed.
  deck.evaluate("new Promise(() => {})").then(answered, answered);
  window.crash();
  expect(await window.ended).toBe("crashed");
  // Gives a rejection caused by the crash one turn of the event loop to arrive before the check.
  await setImmediate();
  expect(answered).not.toHaveBeenCalled();
  deck.destroy();
});

test("a deck page cannot leave, not even for an address that needs no request", async () => {
  const window = await openDeckCheckWindow(windows.open)();
  await window.load(await file("stay.html", "<p>here"));
  // Each entry is source text: a quoted string and an expression that makes a blob address.
  // Neither goes over the network, so holding back requests would not be enough to stop them.
  for (const address of [`"about:blank"`, `URL.createObjectURL(new Blob(["gone"]))`]) {
    // The expression ends in a promise of 200 ms, which gives the navigation time to happen if it
    // were allowed.
    await window.evaluate(`location = ${address}; new Promise((done) => setTimeout(done, 200))`);
    expect(await window.evaluate("document.body.innerText")).toBe("here");
  }
  window.destroy();
});

test("the page window answers its methods with values, bytes and errors, until it ends", async () => {
  // Stands in for the real page script. `lxPagesReady` is set last, because the window checks it
  // after loading to learn whether the methods are there.
  await writeFile(
    join(folder, "page.js"),
    `
    class PageRefused extends Error { name = "PageRefused" }
    globalThis.lxPages = {
      add: (a, b) => a + b,
      bytes: async (n) => ({ width: n, gray: new Uint8ClampedArray(n).fill(7), list: [new ArrayBuffer(1)] }),
      refuse: () => { throw new PageRefused("not an image file"); },
      hang: () => new Promise(() => {}),
    };
    globalThis.lxPagesReady = true;`,
  );
  const page = openPageWindow(
    windows.open,
    await file("page.html", '<script type="module" src="./page.js"></script>'),
  )();
  expect(await page.call("add", [1, 2])).toBe(3);
  // 100,000 bytes are more than one piece of 24,576, so joining the pieces is covered where the
  // browser has no `toBase64`. A clamped array and a bare buffer both come back as `Uint8Array`.
  expect(await page.call("bytes", [100_000])).toEqual({
    width: 100_000,
    gray: new Uint8Array(100_000).fill(7),
    list: [new Uint8Array(1)],
  });
  // The error crosses as the text "PageRefused: not an image file" and is split into name and
  // message again.
  await expect(page.call("refuse", [])).rejects.toMatchObject({ name: "PageRefused", message: "not an image file" });
  // The dot fails the check for letters, which comes before anything is sent to the page.
  await expect(page.call("a.b", [])).rejects.toThrow("not a method of the page window");
  const waiting = page.call("hang", []);
  // Closing while the call is waiting makes the end of the window win the race, with "closed" as
  // the reason.
  page.close();
  await expect(waiting).rejects.toMatchObject({ name: "PageWindowGone", reason: "closed" });
  expect(page.alive()).toBe(false);

  // This page loads without trouble but never sets `lxPagesReady`, so the start fails and the call
  // gets that error.
  const broken = openPageWindow(windows.open, await file("empty.html", ""))();
  await expect(broken.call("add", [])).rejects.toThrow("the page window did not start");
  broken.close();

  const dying = openPageWindow(
    async (size) => {
      const window = await windows.open(size);
      return {
        ...window,
        evaluate: (text) => {
          // The start-up check does not contain this word, so the window starts normally and dies
          // just as the call is sent.
          if (text.includes("hang")) window.crash();
          return window.evaluate(text);
        },
      };
    },
    join(folder, "page.html"),
  )();
  await expect(dying.call("hang", [])).rejects.toMatchObject({ name: "PageWindowGone", reason: "crashed" });
  expect(dying.alive()).toBe(false);
  expect((await readFile(join(folder, "page.html"))).length).toBeGreaterThan(0);
});
