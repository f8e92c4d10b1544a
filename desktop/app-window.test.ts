/*
 * Drives a real headless browser through openWindow and checks what a page can and cannot do
 * there: reach the network, ask the process, use the browser's keys, open menus or change the
 * window. Each test starts its own browser with open, looks into the page with read, and sends
 * keys and mouse events over the browser's protocol. The pages come from the serve option, not
 * from a server. Effects cross process borders, so tests poll for what should happen and wait a
 * fixed time for what should not. What open starts is put on a shared list and undone after each
 * test.
 */
import { createSocket } from "node:dgram";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, expect, test } from "vitest";
import { type AppWindow, blankPage, openWindow, type WindowOptions } from "./app-window.ts";
import { startBrowser } from "./browser.ts";
import { findBrowser } from "./find-browser.ts";
import type { PageAnswer } from "./requests.ts";

/**
 * Names under .invalid are reserved and do not resolve, so this page can only appear if serve has
 * answered for it.
 */
const HOME = "https://app.test.invalid/index.html";
/**
 * Steps run newest first, so that a browser is closed before the profile folder that it uses is
 * removed.
 */
const cleanUp: (() => unknown)[] = [];
afterEach(async () => {
  // Taking all steps out of the list first keeps a step from running again after the next test,
  // even if one of them throws.
  for (const step of cleanUp.splice(0).reverse()) await step();
});

/**
 * The title matters: tests read "Test" back to see that no script has reported anything and no
 * other page has taken its place.
 */
const html = (body: string): PageAnswer => ({
  status: 200,
  headers: [["content-type", "text/html; charset=utf-8"]],
  body: `<!doctype html><title>Test</title>${body}`,
});

/** A window that shows `body`, and in a frame whatever `frames` holds for its address. */
async function open(body: string, options: Partial<WindowOptions> & { frames?: Record<string, string> } = {}) {
  const profile = await mkdtemp(join(tmpdir(), "window-"));
  // The retries allow for files that the browser's processes still hold for a moment after
  // closing.
  cleanUp.push(() => rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }));
  const browser = await startBrowser({ executable: findBrowser(), profile, headless: true, app: blankPage("Test") });
  cleanUp.push(() => browser.close());
  const { frames = {}, ...rest } = options;
  const window = await openWindow(browser, {
    page: HOME,
    // The prefix check also answers for the home address with a query, while an address that is
    // neither home nor in frames gets undefined.
    serve: (url) => (url.startsWith(HOME) ? html(body) : url in frames ? html(frames[url]!) : undefined),
    allowFrame: (_, to) => to in frames,
    // Tests reach the channel as the global shell in their expressions.
    preload: (channel) => Object.assign(globalThis, { shell: channel }),
    answer: (channel, value) => ({ channel, value }),
    ...rest,
  });
  return { browser, window };
}

/**
 * A promise is awaited and its result comes back as a copy, so the expression must end in a value
 * that can be serialized. That is why some expressions end in "; 0" after assigning functions or
 * elements.
 */
async function read(window: AppWindow, expression: string) {
  const { result } = await window.page.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value;
}

/** Tries every way out that a page has. Each must fail by itself: no content policy helps here. */
const ESCAPES = (port: number) => `
  const at = "127.0.0.1:${port}";
  const tries = {
    fetch: () => fetch("http://" + at + "/fetch", { mode: "no-cors" }),
    beacon: () => navigator.sendBeacon("http://" + at + "/beacon", "secret"),
    image: () => { new Image().src = "http://" + at + "/image"; },
    style: () => document.head.insertAdjacentHTML("beforeend", '<link rel="stylesheet" href="http://' + at + '/css">'),
    hints: () => document.head.insertAdjacentHTML("beforeend", ["preconnect", "dns-prefetch", "prefetch", "preload"]
      .map((rel) => '<link rel="' + rel + '" as="fetch" href="http://' + at + '/' + rel + '">').join("")),
    socket: () => new WebSocket("ws://" + at + "/socket"),
    events: () => new EventSource("http://" + at + "/events"),
    transport: () => new WebTransport("https://" + at + "/transport").ready,
    rtc: async () => {
      const peer = new RTCPeerConnection({ iceServers: [{ urls: ["stun:" + at, "turn:" + at + "?transport=tcp"], username: "a", credential: "b" }] });
      peer.createDataChannel("x");
      await peer.setLocalDescription(await peer.createOffer());
    },
    worker: () => new Worker(URL.createObjectURL(new Blob(['fetch("http://' + at + '/worker")']))),
    form: () => { document.body.insertAdjacentHTML("beforeend", '<form method="post" action="http://' + at + '/form"></form>');
      document.forms[0].submit(); },
    frame: () => document.body.insertAdjacentHTML("beforeend", '<iframe src="http://' + at + '/frame"></iframe>'),
    data: () => { onmessage = () => report("a frame ran");
      const page = "<img src onerror=parent.postMessage(1,String.fromCharCode(42))>";
      document.body.insertAdjacentHTML("beforeend", '<iframe src="data:text/html,' + page + '"></iframe>'); },
    popup: () => { if (window.open("http://" + at + "/popup")) report("a window opened"); },
    blank: () => { const link = document.createElement("a"); link.target = "_blank"; link.href = "http://" + at + "/link"; link.click(); },
    download: () => { const link = document.createElement("a"); link.download = "x"; link.href = "http://" + at + "/file"; link.click(); },
    dialog: () => { if (confirm("?")) report("a dialog answered"); },
    away: () => { location.href = "http://" + at + "/away"; },
    file: () => { location.href = "file:///etc/hostname"; },
  };
  const report = (text) => { document.title = text; };
  onload = () => setTimeout(() => {
    for (const attempt of Object.values(tries)) { try { Promise.resolve(attempt()).catch(() => {}); } catch {} }
    document.body.append("tried");
  });
`;

test("a hostile page or frame reaches nobody, opens nothing and stays where it is", async () => {
  const reached: string[] = [];
  // The bare connection already counts, so a preconnect that sends no data is caught too. The
  // first line of a request then tells which try got through.
  const tcp = createServer((socket) => {
    socket.on("error", () => {}).on("data", (data) => reached.push(data.toString("latin1").split("\r\n")[0]!));
    reached.push("a connection");
  });
  await new Promise<void>((done) => tcp.listen(0, "127.0.0.1", done));
  const { port } = tcp.address() as { port: number };
  const udp = createSocket("udp4").on("message", () => reached.push("a packet"));
  // UDP listens on the port number that TCP was given, because the script knows one port only and
  // its rtc try uses both protocols.
  await new Promise<void>((done) => udp.bind(port, "127.0.0.1", done));
  cleanUp.push(
    () => tcp.close(),
    () => udp.close(),
  );

  const frame = "https://frame.test.invalid/1";
  // The page and the frame run the same tries. The sandbox grants popups, forms, downloads and
  // dialogs, so that it is not the sandbox that stops them.
  const { browser, window } = await open(
    `<iframe src="${frame}" sandbox="allow-scripts allow-popups allow-forms allow-downloads allow-modals"></iframe><script>${ESCAPES(port)}</script>`,
    { frames: { [frame]: `<script>${ESCAPES(port)}</script>` } },
  );
  // Nothing is expected to arrive, so there is no event to poll for; the tries simply get time to
  // fail.
  await sleep(1500);
  expect(reached).toEqual([]);
  // The word "tried" shows that the loop ran to its end; without it an empty list could mean that
  // no try was made. The title would differ if a popup, a data frame or a dialog had reported
  // itself.
  expect(await read(window, "[location.href, document.title, document.body.innerText.trim()]")).toEqual([
    HOME,
    "Test",
    "tried",
  ]);
  const { targetInfos } = await browser.browser.send("Target.getTargets");
  const shown = targetInfos.filter(({ type }) => type === "page" || type === "iframe").map(({ url }) => url);
  expect(shown.sort()).toEqual([HOME, frame]);
});

test("the page asks and is answered; the process sends; nobody else on the page can ask", async () => {
  const asked: unknown[] = [];
  const frame = "https://frame.test.invalid/1";
  const { window } = await open(`<iframe srcdoc="same origin"></iframe><iframe src="${frame}"></iframe>`, {
    frames: { [frame]: "" },
    // The channel is noted before anything is refused, so the list at the end holds every request
    // that got through. The thrown error reaches the page as a rejection with the same message.
    answer(channel, value) {
      asked.push(channel);
      if (channel === "refuse") throw new Error("no");
      return value;
    },
  });
  // Curly quotes, a line separator, a closing script tag and an emoji are characters that careless
  // quoting or encoding would damage on the way.
  const text = "“Đề kiểm tra” \u2028 </script> 😀";
  const value = { text, list: [1, { a: null }] };
  expect(await read(window, `shell.ask("echo", ${JSON.stringify(value)})`)).toEqual(value);
  expect(await read(window, `shell.ask("refuse").catch((error) => error.message)`)).toBe("no");

  // Undeclared names become globals of the page, so later reads can use heard and off.
  await read(
    window,
    `heard = []; off = ["a", "b"].map((name) => shell.on("news", (value) => heard.push(name + value))); 0`,
  );
  // Both listeners hear 1, giving a1 and b1. Nobody listens to "other". After the first listener
  // is taken off, 3 reaches only the second one, giving b3.
  window.send("news", 1);
  window.send("other", 2);
  await read(window, `shell.on("news", () => { throw new Error("a fault of the page"); })`);
  await read(window, "off[0]()");
  window.send("news", 3);
  await expect.poll(() => read(window, "heard")).toEqual(["a1", "b1", "b3"]);

  // A page of the same origin that is not the application's own, and a frame of it.
  expect(
    await read(
      window,
      `Array.from(frames, (_, at) => frames[at]).map((frame) => { try { return typeof frame.shell } catch { return "hidden" } })`,
    ),
  ).toEqual(["undefined", "hidden"]);
  // A blob address made by the page has the page's origin, so a check of the origin alone would
  // let it in. Its script would add "forged" to the asked channels.
  await read(
    window,
    `location.href = URL.createObjectURL(new Blob(["<script>shell.ask('forged')</script>"], { type: "text/html" })); 0`,
  );
  await expect.poll(() => read(window, "location.href + document.title")).toBe(`${HOME}Test`);
  expect(asked).toEqual(["echo", "refuse"]);
});

async function press(window: AppWindow, ...keys: string[]) {
  for (const key of keys) {
    // A key outside this table, such as Shift, gets no code; the field is undefined and drops out
    // of the JSON.
    const code = { Enter: 13, ArrowDown: 40, ArrowUp: 38, ArrowRight: 39, Escape: 27 }[key];
    for (const type of ["rawKeyDown", "keyUp"] as const) {
      await window.page.send("Input.dispatchKeyEvent", { type, key, code: key, windowsVirtualKeyCode: code });
    }
  }
}

/**
 * The test pages have no popover of their own, so an open one is the menu. Keys sent before it is
 * open would go to the page instead.
 */
const menuIsOpen = (window: AppWindow) =>
  expect.poll(() => read(window, `document.querySelector(":popover-open") !== null`)).toBe(true);

async function click(window: AppWindow, x: number, y: number, button: "left" | "right" = "left") {
  await window.page.send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y });
  await window.page.send("Input.dispatchMouseEvent", { type: "mousePressed", x, y, button, clickCount: 1 });
  // A hand takes its time.
  await sleep(100);
  await window.page.send("Input.dispatchMouseEvent", { type: "mouseReleased", x, y, button, clickCount: 1 });
}

async function rightClick(window: AppWindow, selector: string) {
  // The point lies 8 pixels inside the element's top left corner. The selector is set between
  // double quotes and so must not contain any.
  const [x, y] = await read(
    window,
    `(({ x, y }) => [x + 8, y + 8])(document.querySelector("${selector}").getBoundingClientRect())`,
  );
  await click(window, x, y, "right");
}

test("clicks that browsers open windows for, and dropped files, do nothing", async () => {
  // The link fills the window, so each click hits it, and serve would answer its address. A click
  // that opened or followed it would therefore show.
  const { browser, window } = await open(`<a href="${HOME}?other" style="position: fixed; inset: 0">link</a>`);
  const pages: string[] = [];
  browser.browser.on(
    "Target.attachedToTarget",
    ({ targetInfo }) => targetInfo.type === "page" && pages.push(targetInfo.url),
  );
  const at = { x: 50, y: 50 };
  // In the browser's protocol, modifier 2 is Ctrl and 8 is Shift: the usual clicks for a new tab
  // and a new window, with the middle button as the third.
  for (const press of [
    { button: "left", modifiers: 2 },
    { button: "left", modifiers: 8 },
    { button: "middle" },
  ] as const) {
    for (const type of ["mousePressed", "mouseReleased"] as const) {
      await window.page.send("Input.dispatchMouseEvent", { type, ...at, ...press, clickCount: 1 });
    }
  }
  // The dropped file is this test itself, a path that surely exists and that a browser would
  // otherwise navigate to.
  const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await window.page.send("Input.dispatchDragEvent", { type, ...at, data });
  }
  await sleep(500);
  expect([pages, await read(window, "location.href")]).toEqual([[], HOME]);
});

test("a key of the browser does nothing, also while a word is being composed", async () => {
  // The page's own handler records whether the default was already prevented when the key arrived,
  // so the prevention has to come before the page's handlers.
  const { window } = await open(
    `<textarea></textarea><script>onkeydown = (event) => { left = [event.key, event.defaultPrevented]; };</script>`,
  );
  await read(window, `document.querySelector("textarea").focus()`);
  // Leaves "tiê" as an unfinished composition, so that the Ctrl+N below arrives in the middle of a
  // word.
  await window.page.send("Input.imeSetComposition", { text: "tiê", selectionStart: 3, selectionEnd: 3 });
  await window.page.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "n", code: "KeyN", modifiers: 2 });
  expect(await read(window, "left")).toEqual(["n", true]);
});

test("menus edit the selected text, by keyboard, and keep their keys from the page", async () => {
  const facts: unknown[] = [];
  const shown = Promise.withResolvers<void>();
  const { window } = await open(
    `<textarea>một hai</textarea><p>ba</p><dialog>?</dialog><script>keys = []; onkeydown = ({ key }) => key && keys.push(key);</script>`,
    {
      contextMenu(fact) {
        facts.push(fact);
        return [
          { label: "Cut", action: "cut" },
          { label: "Paste", action: "paste" },
          { label: "Off", action: () => facts.push("chosen"), enabled: false },
        ];
      },
    },
  );
  // Selects the first three characters, "một", so that Cut leaves " hai" with its space.
  await read(window, `area = document.querySelector("textarea"); area.focus(); area.setSelectionRange(0, 3)`);
  // Pressed while no menu is open, this key proves that the page does record keys. The later check
  // for ["Shift"] alone then shows that the menu kept all others.
  await press(window, "Shift");
  window.popUpMenu(
    [
      { label: "Edit", items: [{ label: "Cut", action: "cut" }] },
      { label: "Show", action: shown.resolve },
    ],
    { x: 5, y: 5 },
  );
  await menuIsOpen(window);
  // Down reaches Edit, Right opens its submenu, and Enter picks Cut there.
  await press(window, "ArrowDown", "ArrowRight", "Enter");
  await expect.poll(() => read(window, "area.value")).toBe(" hai");
  await rightClick(window, "textarea");
  await expect.poll(() => facts.length).toBe(1);
  await menuIsOpen(window);
  // The second item is Paste, so two steps down reach it.
  await press(window, "ArrowDown", "ArrowDown", "Enter");
  // Only the word is checked, not its place, since the right click decides where the caret stands.
  await expect.poll(() => read(window, "area.value")).toContain("một");
  // The cut left nothing selected, hence no Cut or Copy in the facts. "chosen" is absent because
  // the disabled item did not run.
  expect(facts).toEqual([
    { isEditable: true, canCut: false, canCopy: false, canPaste: true, canSelectAll: true, selectionText: "" },
  ]);
  expect(await read(window, "keys")).toEqual(["Shift"]);
  // The point lies far outside the window, and the menu must still open and work. With a single
  // item, Up reaches it as well as Down would.
  window.popUpMenu([{ label: "Show", action: shown.resolve }], { x: 5000, y: 5000 });
  await menuIsOpen(window);
  await press(window, "ArrowUp", "Enter");
  await shown.promise;

  // A modal dialog sits in the browser's top layer and makes the rest of the page inert, so the
  // menu must open above it and still take a click.
  await read(window, `dialog = document.querySelector("dialog"); dialog.showModal(); 0`);
  const clicked = Promise.withResolvers<void>();
  window.popUpMenu([{ label: "Above the dialog", action: clicked.resolve }], { x: 5, y: 5 });
  await menuIsOpen(window);
  await click(window, 20, 20);
  await clicked.promise;
});

test("the window opens where it is told, grows back to its minimum and reports full screen", async () => {
  const placed: unknown[] = [];
  const full: boolean[] = [];
  const { browser, window } = await open("", {
    // The window is placed relative to the first screen area. The 10 and 20 expected below hold
    // because that area begins at 0, 0 here.
    place: ([area]) => ({ x: area!.x + 10, y: area!.y + 20, width: 700, height: 500, maximized: false }),
    minimum: { width: 600, height: 400 },
    onPlaced: (placement) => placed.push(placement),
    onFullScreen: (on) => full.push(on),
  });
  await expect.poll(() => placed.at(-1)).toEqual({ x: 10, y: 20, width: 700, height: 500, maximized: false });
  const { targetInfos } = await browser.browser.send("Target.getTargets");
  const { windowId } = await browser.browser.send("Browser.getWindowForTarget", {
    targetId: targetInfos.find(({ type }) => type === "page")!.targetId,
  });
  const set = (bounds: object) => browser.browser.send("Browser.setWindowBounds", { windowId, bounds });
  // The width of 650 is above the minimum of 600 and stays; the height of 200 is below 400 and
  // grows back to it.
  await set({ width: 650, height: 200 });
  await expect.poll(() => placed.at(-1)).toMatchObject({ width: 650, height: 400 });
  await set({ windowState: "maximized" });
  // While maximized, the placement still tells the former bounds, so that the window can return to
  // them.
  await expect.poll(() => placed.at(-1)).toEqual({ x: 10, y: 20, width: 650, height: 400, maximized: true });
  const fullScreen = "document.documentElement.requestFullscreen()";
  // A page may go full screen only upon a user's action, which the userGesture flag stands in for.
  await window.page.send("Runtime.evaluate", { expression: fullScreen, userGesture: true });
  await expect.poll(() => full).toEqual([true]);
  expect(window.isFullScreen()).toBe(true);
});

test("a page that crashes comes back; a window that is closed or a browser that dies is told", async () => {
  const { browser, window } = await open("<p>here");
  window.page.tell("Page.crash");
  // Reads may fail while the page is down; a failure counts as empty text, so the poll goes on
  // until the page is back.
  await expect.poll(() => read(window, "document.body.innerText").catch(() => "")).toBe("here");
  browser.kill();
  // Killing the whole browser must settle this promise too, or whoever waits for the window would
  // wait for ever.
  await window.closed;
  const other = await open("");
  const { targetInfos } = await other.browser.browser.send("Target.getTargets");
  other.browser.browser.tell("Target.closeTarget", {
    targetId: targetInfos.find(({ type }) => type === "page")!.targetId,
  });
  // Here only the page's target is closed: the window tells of it first, and the browser is then
  // expected to end as well.
  await other.window.closed;
  await other.browser.ended;
});

test("an answer that the pipe cannot carry is refused, and the window goes on", async () => {
  // The page chooses the length of the answer, so one window can ask for a text of 106 million
  // characters and then for a single one.
  const { window } = await open("", { answer: (_, length) => "x".repeat(length as number) });
  expect(await read(window, `shell.ask("text", 106e6).catch((error) => error.message)`)).toContain("too large");
  // The small answer shows that the refusal did not break the channel.
  expect(await read(window, `shell.ask("text", 1)`)).toBe("x");
});

test("the browser's keys stay off after a page has written itself anew", async () => {
  const { window } = await open("");
  // Writing to a loaded document opens it anew, which removes the listeners on it and its window.
  // The handler that holds back the browser's keys must therefore be there again afterwards.
  await read(window, `document.write("<p>new"); document.close()`);
  await read(window, "onkeydown = (event) => { prevented = event.defaultPrevented; }; 0");
  // Modifier 2 makes this Ctrl+P, which would otherwise open the print dialog.
  await window.page.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "p", code: "KeyP", modifiers: 2 });
  expect(await read(window, "prevented")).toBe(true);
});

test("a frame's file chooser never reaches the screen", async () => {
  // The frame belongs to another site than the home page, and the test expects it to be attached
  // as a target with a session of its own.
  const address = "https://frame.other.invalid/1";
  const { browser, window } = await open("", { frames: { [address]: "<input type=file>" } });
  // The listener is set before the frame is added, so that its attachment cannot be missed.
  const attached = new Promise<string>((resolve) =>
    window.page.on("Target.attachedToTarget", ({ sessionId }) => resolve(sessionId)),
  );
  // The promise's resolve function is named onload so that it can be assigned as the frame's load
  // handler; the read returns once the frame has loaded and its input exists.
  await read(
    window,
    `new Promise((onload) => document.body.append(
    Object.assign(document.createElement("iframe"), { src: "${address}", onload })))`,
  );
  const frame = browser.session(await attached);
  // The browser tells of a chooser only in place of showing it.
  const keptBack = new Promise((resolve) => frame.on("Page.fileChooserOpened", resolve));
  // A file chooser opens only upon a user's action, so without the gesture the click would do
  // nothing and the wait below would not end.
  await frame.send("Runtime.evaluate", { expression: `document.querySelector("input").click()`, userGesture: true });
  await keptBack;
});
