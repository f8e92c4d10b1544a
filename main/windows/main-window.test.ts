/*
 * Opens the main window in a headless browser and looks at it from both sides: through the object
 * that `MainWindow` returns, and by evaluating expressions in its page. The desktop shell's own
 * `openWindow` does the opening, with a bridge whose answers merely echo the question. All tests
 * share one window, one page and one store of deck pages, so each clears what it left or starts
 * its own list of messages. The last test closes the window and has to stay last.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { bridge } from "#bridge/bridge.ts";
import { deckFrameSource } from "#core/teach/deck-url.ts";
import { type AppWindow, openWindow } from "#desktop/app-window.ts";
import { type Browser, startBrowser } from "#desktop/browser.ts";
import { findBrowser } from "#desktop/find-browser.ts";
import { DeckDocStore } from "./deck-docs.ts";
import { interfacePolicy, MainWindow } from "./main-window.ts";

/**
 * The window serves from this same store, so a page put here can be shown in a frame at once.
 */
const deckDocs = DeckDocStore();
/**
 * Every placement handed to `onSave`, oldest first.
 */
const saved: unknown[] = [];
let profile: string;
let browser: Browser;
/**
 * Caught while the window opens; `read` sends its expressions through it.
 */
let page: AppWindow["page"];
let window: MainWindow;

beforeAll(async () => {
  profile = await mkdtemp(join(tmpdir(), "main-window-"));
  browser = await startBrowser({ executable: findBrowser(), profile, headless: true, app: "data:text/html," });
  window = await MainWindow({
    async open(options) {
      // Returns what it was asked, so a test can see exactly what the bridge sent.
      const answer = (channel: string, question: unknown) => ({ channel, question });
      const opened = await openWindow(browser, {
        ...options,
        page: "https://app.lessora.invalid/",
        schemes: ["lx-deck"],
        preload: bridge,
        answer,
      });
      page = opened.page;
      return opened;
    },
    // One page answers each address that is not a deck's. It carries the real policy, so frames
    // and scripts are tested under the same limits.
    files: () => ({
      status: 200,
      headers: [
        ["content-type", "text/html"],
        ["content-security-policy", interfacePolicy],
      ],
      body: "<!doctype html><title>Lessora</title>",
    }),
    deckDocs,
    saved: { x: 5000, y: 5000, width: 300, height: 300, maximized: false },
    onSave: (placement) => saved.push(placement),
  });
});
afterAll(async () => {
  // The browser must let go of its profile before the folder can be removed.
  await browser.close();
  await rm(profile, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 });
});

/**
 * Evaluates in the interface page, waits for a promise and copies the value back. The call counts
 * as a user's gesture, which some browser functions ask for. An exception is returned as its
 * description, so it shows up in the comparison.
 */
async function read(expression: string) {
  const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
  const { result, exceptionDetails } = await page.send("Runtime.evaluate", options);
  return exceptionDetails ? exceptionDetails.exception?.description : result.value;
}

test("the page gets exactly three operations", async () => {
  expect(await read("Object.keys(lessora)")).toEqual(["invoke", "onChanged", "onStream"]);
  // The bridge wraps a command and its input into one question on a fixed channel; the letter Ơ
  // shows that text beyond ASCII survives.
  expect(await read(`lessora.invoke("ping", { text: "Ơ" })`)).toEqual({
    channel: "lessora:command",
    question: { command: "ping", input: { text: "Ơ" } },
  });
  // Two listeners are added and the first is taken off again. The closing 0 gives the evaluation a
  // plain value to return.
  await read(`heard = []; const off = lessora.onChanged((topic) => heard.push("first " + topic));
    lessora.onChanged((topic) => heard.push(topic)); lessora.onStream((envelope) => heard.push(envelope)); off(); 0`);
  window.send("lessora:changed", "projects");
  window.send("lessora:stream", { callId: 1 });
  // `send` gives no sign of arrival, so the page is asked until both messages are there. "first
  // projects" is missing because `off` worked.
  await expect.poll(() => read("heard")).toEqual(["projects", { callId: 1 }]);
});

test("a frame shows one deck page, asks for nothing and goes nowhere", async () => {
  // The target is "*" because a sandboxed frame has an opaque origin, and the parent's address is
  // not known to it.
  const tell = (text: string) => `<script>onload = () => parent.postMessage(${text}, "*")</script>`;
  const other = deckDocs.put(tell(`"other"`));
  // This page asks for notifications, tries one anyway, and then heads for the other deck page. If
  // it got there, "other" would be told and its own timer would be gone before "still here".
  const first = deckDocs.put(`<script>Notification.requestPermission().then(() => {
    const notification = new Notification("?");
    notification.onshow = () => parent.postMessage("shown", "*");
    notification.onerror = () => parent.postMessage("not shown", "*");
    parent.postMessage([origin, isSecureContext, Notification.permission], "*");
    location.href = "${deckFrameSource(other)}";
    setTimeout(() => parent.postMessage("still here", "*"), 300);
  })</script>`);
  await read(`told = []; onmessage = ({ data }) => told.push(data); frame = document.createElement("iframe");
    frame.sandbox = "allow-scripts"; frame.src = "${deckFrameSource(first)}"; document.body.append(frame); 0`);
  // The origin "null" is the opaque one of the sandbox.
  await expect.poll(() => read("told")).toEqual([["null", true, "denied"], "not shown", "still here"]);
  // The interface page itself is granted what the frame was denied, so the refusal belongs to the
  // frame and not to the whole browser.
  expect(await read("Notification.requestPermission()")).toBe("granted");
});

test("a slide that logs in an endless loop stops neither the window nor the next frame, which can draw in 3D", async () => {
  // Adds a frame and leaves earlier ones in place, so the looping slide is still running when the
  // next is shown.
  const show = (script: string) =>
    read(`frame = document.createElement("iframe"); frame.sandbox = "allow-scripts";
      frame.src = "${deckFrameSource(deckDocs.put(`<script>${script}</script>`))}"; document.body.append(frame); 0`);
  await read("told = []; onmessage = ({ data }) => told.push(data); 0");
  // The message goes out first and the loop starts 50 ms later; a loop at once could keep the
  // message from being seen.
  await show(`parent.postMessage("loop", "*"); setTimeout(() => { for (;;) console.log(1); }, 50)`);
  await expect.poll(() => read("told")).toEqual(["loop"]);
  await show(`parent.postMessage(!!document.createElement("canvas").getContext("webgl2"), "*")`);
  await expect.poll(() => read("told")).toEqual(["loop", true]);
  // Taking the frames out ends the endless loop before the next test measures time.
  await read("document.body.replaceChildren()");
});

test("where the window is gets saved half a second after it last moved, and at once when it closes", async () => {
  // The saved place was on a display that is gone, and too small.
  await expect.poll(() => saved.at(-1)).toMatchObject({ width: 800, height: 563, maximized: false });
  const { targetInfos } = await browser.browser.send("Target.getTargets");
  const { targetId } = targetInfos.find(({ type }) => type === "page")!;
  const { windowId } = await browser.browser.send("Browser.getWindowForTarget", { targetId });
  // Three moves in quick succession: each restarts the wait of 500 ms, so none of them is saved by
  // the timer yet.
  for (const left of [1, 2, 3]) await browser.browser.send("Browser.setWindowBounds", { windowId, bounds: { left } });
  await window.close();
  // Closing came before the half second was over, so this entry is from the save at the end, with
  // the last of the three places.
  expect(saved.at(-1)).toMatchObject({ x: 3 });
});
