/*
 * Copies a text with `copyText` in a real headless browser and reads it back through the page's
 * own clipboard interface.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { blankPage, openWindow } from "../app-window.ts";
import { startBrowser } from "../browser.ts";
import { findBrowser } from "../find-browser.ts";
import { copyText } from "./clipboard.ts";

test("a copied text arrives on the clipboard to the letter", async () => {
  // A fresh profile for each run, removed again at the end.
  const profile = await mkdtemp(join(tmpdir(), "clipboard-"));
  const browser = await startBrowser({ executable: findBrowser(), profile, headless: true, app: blankPage("Test") });
  try {
    const { page } = await openWindow(browser, {
      page: "https://app.test.invalid/",
      serve: () => ({ status: 200, headers: [["content-type", "text/html"]], body: "<title>Test</title>" }),
      preload: () => {},
      answer: () => {},
    });
    // Quotes, a backslash, line separators and a character outside the basic plane would break or
    // change if the text were put into the script unescaped.
    const text = "Câu 1: 'x' \"y\" \\ \u2028\n😀 </script>";
    // The window opens with a blank page that gives way to the real one.
    await expect.poll(() => copyText(page, text).catch(() => "not yet")).toBeUndefined();
    const { result } = await page.send("Runtime.evaluate", {
      expression: "navigator.clipboard.readText()",
      awaitPromise: true,
    });
    expect(result.value).toBe(text);
  } finally {
    await browser.close();
    // The browser has to be closed first; the retries cover files that stay locked for a moment
    // afterwards.
    await rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  }
});
