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

const HOME = "https://app.test.invalid/index.html";
const cleanUp: (() => unknown)[] = [];
afterEach(async () => {
  for (const step of cleanUp.splice(0).reverse()) await step();
});

const html = (body: string): PageAnswer => ({
  status: 200,
  headers: [["content-type", "text/html; charset=utf-8"]],
  body: `<!doctype html><title>Test</title>${body}`,
});

/** A window that shows `body`, and in a frame whatever `frames` holds for its address. */
async function open(body: string, options: Partial<WindowOptions> & { frames?: Record<string, string> } = {}) {
  const profile = await mkdtemp(join(tmpdir(), "window-"));
  cleanUp.push(() => rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }));
  const browser = await startBrowser({ executable: findBrowser(), profile, headless: true, app: blankPage("Test") });
  cleanUp.push(() => browser.close());
  const { frames = {}, ...rest } = options;
  const window = await openWindow(browser, {
    page: HOME,
    serve: (url) => (url.startsWith(HOME) ? html(body) : url in frames ? html(frames[url]!) : undefined),
    allowFrame: (_, to) => to in frames,
    preload: (channel) => Object.assign(globalThis, { shell: channel }),
    answer: (channel, value) => ({ channel, value }),
    ...rest,
  });
  return { browser, window };
}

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
  const tcp = createServer((socket) => {
    socket.on("error", () => {}).on("data", (data) => reached.push(data.toString("latin1").split("\r\n")[0]!));
    reached.push("a connection");
  });
  await new Promise<void>((done) => tcp.listen(0, "127.0.0.1", done));
  const { port } = tcp.address() as { port: number };
  const udp = createSocket("udp4").on("message", () => reached.push("a packet"));
  await new Promise<void>((done) => udp.bind(port, "127.0.0.1", done));
  cleanUp.push(
    () => tcp.close(),
    () => udp.close(),
  );

  const frame = "https://frame.test.invalid/1";
  const { browser, window } = await open(
    `<iframe src="${frame}" sandbox="allow-scripts allow-popups allow-forms allow-downloads allow-modals"></iframe><script>${ESCAPES(port)}</script>`,
    { frames: { [frame]: `<script>${ESCAPES(port)}</script>` } },
  );
  await sleep(1500);
  expect(reached).toEqual([]);
  expect(await read(window, "[location.href, document.title, document.body.innerText.trim()]")).toEqual([
    HOME,
    "Test",
    "tried",
  ]);
  const { targetInfos } = await browser.browser.send("Target.getTargets");
  const shown = targetInfos.filter(({ type }) => type === "page" || type === "iframe").map(({ url }) => url);
  expect(shown.sort()).toEqual([HOME, frame]);
});
