/*
 * Runs real browsers into the states that should end them or their pages: stopped as a whole, a
 * frame that holds too much or blocks its page, a hidden page that never stops computing. The
 * pages report through the `shell` channel that `preload` puts in place, so a test learns from
 * `answer` what happened inside.
 */
import { mkdtempSync, readlinkSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { blankPage } from "./app-window.ts";
import { startBrowser } from "./browser.ts";
import { findBrowser } from "./find-browser.ts";
import { HiddenWindows } from "./hidden-windows.ts";
import { openLastingWindow } from "./lasting-window.ts";
import { servePage } from "./requests.ts";

function newProfile() {
  const profile = mkdtempSync(join(tmpdir(), "watchdog-"));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 }));
  return profile;
}

/** As deaf as a flooded browser, without the gigabytes. */
const freeze = (profile: string) =>
  process.kill(Number(readlinkSync(join(profile, "SingletonLock")).split("-").at(-1)), "SIGSTOP");

/**
 * `freeze` takes the process number from behind the last hyphen of a link and stops that process
 * with a signal; Windows offers neither. The stopped process keeps its pipe open, so only
 * unanswered questions give it away.
 */
const freezable = test.skipIf(process.platform === "win32");

freezable("a window whose browser stops answering under a frame comes back", async () => {
  const profile = newProfile();
  const start = () => startBrowser({ executable: findBrowser(), profile, headless: true, app: blankPage("Test") });
  let framesShown = 0;
  const window = await openLastingWindow(await start(), start, {
    page: "https://app.test.invalid/",
    // The page sets its listener before its frame is parsed, so the frame's message cannot be
    // missed. One count therefore means that page and frame have both loaded.
    serve: (url) =>
      servePage(
        url.includes("frame")
          ? `<script>parent.postMessage(1, "*")</script>`
          : `<script>onmessage = () => shell.ask("shown")</script><iframe src="https://frame.other.invalid/"></iframe>`,
      )(url),
    allowFrame: () => true,
    preload: (channel) => Object.assign(globalThis, { shell: channel }),
    answer: () => (framesShown += 1),
  });
  await expect.poll(() => framesShown).toBe(1);
  freeze(profile);
  // A `Watchdog` with its default gives up ten beats of a second after the open question, and then
  // a browser must start and load both again.
  await expect.poll(() => framesShown, { timeout: 40_000 }).toBe(2);
  await window.close();
});

// Twelve buffers of 1e8 bytes make 1.2e9, above the 2 ** 30 (about 1.07e9) that a frame may hold.
// The other row blocks the page for 12 seconds, longer than the 8 silent beats allowed, yet it
// ends, so the page can still report.
test.each([
  // Bytes that were never written to count, but cost this machine nothing.
  ["holds too much memory", "held = Array.from({ length: 12 }, () => new ArrayBuffer(1e8))"],
  ["keeps its page busy", "parent.postMessage(12_000, '*')"],
])("a frame that answers but %s is ended, and its page is told", async (_, script) => {
  const app = blankPage("Test");
  const start = () => startBrowser({ executable: findBrowser(), profile: newProfile(), headless: true, app });
  const told = Promise.withResolvers<unknown>();
  const window = await openLastingWindow(await start(), start, {
    page: "https://app.test.invalid/",
    serve: (url) =>
      servePage(
        url.includes("frame")
          ? `<script>${script}</script>`
          : `<script>onmessage = ({ data }) => { for (const end = Date.now() + data; Date.now() < end; ); }</script>
             <iframe src="https://frame.other.invalid/" onerror="shell.ask('ended')"></iframe>`,
      )(url),
    allowFrame: () => true,
    preload: (channel) => Object.assign(globalThis, { shell: channel }),
    answer: (channel) => told.resolve(channel),
  });
  onTestFinished(window.close);
  expect(await told.promise).toBe("ended");
});

test("a hidden page that computes and takes ever more memory is ended", async () => {
  const windows = HiddenWindows({ executable: findBrowser(), profile: newProfile() });
  onTestFinished(windows.close);
  const page = await windows.open({ width: 100, height: 100 });
  // Filling the arrays makes the system count them as held: 32 of 2 ** 26 bytes already reach the
  // limit of 2 ** 31.
  const greedy = "for (held = []; ; ) held.push(new Uint8Array(2 ** 26).fill(1))";
  await expect(page.evaluate(greedy)).rejects.toThrow("crashed");
});

freezable("hidden calls fail as a hang then, and the next window opens", async () => {
  const profile = newProfile();
  const windows = HiddenWindows({ executable: findBrowser(), profile });
  const size = { width: 100, height: 100 };
  const first = await windows.open(size);
  freeze(profile);
  // Left pending on purpose: it is asked while the browser is stopped, and must still succeed
  // after the first window's call has failed.
  const next = windows.open(size);
  await expect(first.evaluate("1")).rejects.toMatchObject({ name: "TimeoutError" });
  expect(await (await next).evaluate("1")).toBe(1);
  await windows.close();
});
