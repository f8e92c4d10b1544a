/** The browser of the hidden windows: it starts with the first of them and ends when none was open for a while. */
import { type BrowserOptions, startBrowser } from "./browser.ts";
import { HiddenWindow, type HiddenWindowOptions } from "./hidden-window.ts";
import { answerRequests } from "./requests.ts";
import { endHeavyPages } from "./watchdog.ts";

const FLAGS = [
  "--mute-audio",
  "--hide-scrollbars",
  "--force-color-profile=srgb",
  // A hidden page runs as fast as a visible one.
  "--disable-renderer-backgrounding",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
];

/** No pop-ups, dialogs, downloads or other programs. */
const SANDBOX: [string, string] = ["content-security-policy", "sandbox allow-scripts allow-same-origin"];

type Options = Omit<BrowserOptions, "headless" | "app" | "flags">;

/** A running browser that has one window ready, because making one takes longer than many of its uses. */
async function start(options: Options) {
  const browser = await startBrowser({ ...options, headless: true, flags: FLAGS });
  await browser.ready;
  const windows = new Map<string, HiddenWindow>();
  browser.browser.tell("Browser.setDownloadBehavior", { behavior: "deny" });
  endHeavyPages(browser.browser, browser.ended);
  await answerRequests(browser.browser, async ({ url, frame, from }) => {
    const found = await windows.get(frame)?.answer(url, from !== undefined);
    return found && { ...found, headers: [...found.headers, SANDBOX] };
  });

  async function create() {
    const window = await HiddenWindow(browser);
    windows.set(window.frame, window);
    window.ended.then(() => windows.delete(window.frame));
    // A first page brings the process that the next one will run in.
    await window.loadText("");
    return window;
  }
  let spare: Promise<HiddenWindow> | undefined;

  /** Not while another window works: making one slows it down. */
  function prepare() {
    if (spare) return;
    const made = create();
    spare = made;
    // Whoever needs a window when this one failed or ended makes another.
    const forget = () => {
      if (spare === made) spare = undefined;
    };
    made.then(({ ended }) => ended).then(forget, forget);
  }
  prepare();

  return {
    ended: browser.ended,
    hasHung: browser.hasHung,
    close: browser.close,
    async take(size: HiddenWindowOptions) {
      const made = spare ?? create();
      spare = undefined;
      // From now on, since an earlier window may have left the browser flooded.
      browser.watchUntil(made.then(({ ended }) => ended).catch(() => {}));
      const window = await made;
      window.ended.then(prepare);
      window.resize(size);
      return window;
    },
  };
}

/** Opens windows that nobody sees. Their browser ends when none has been open for `idleMs`. */
export function HiddenWindows({ idleMs = 60_000, ...options }: Options & { idleMs?: number }) {
  let running: ReturnType<typeof start> | undefined;
  let inUse = 0;
  let idle: NodeJS.Timeout | undefined;

  /** Ends the browser and with it every hidden window. The next `open` starts another. */
  async function close() {
    clearTimeout(idle);
    const closing = running;
    running = undefined;
    const browser = await closing?.catch(() => undefined);
    await browser?.close();
  }

  /** The running browser, or a new one when there is none or it died. */
  function browser() {
    if (running) return running;
    const started = start(options);
    running = started;
    const forget = () => {
      if (running === started) running = undefined;
    };
    started.then(({ ended }) => ended).then(forget, forget);
    return started;
  }

  /** A browser that an earlier page has taken down is no reason to refuse the next one. */
  async function take(size: HiddenWindowOptions) {
    const first = await browser();
    try {
      return await first.take(size);
    } catch (error) {
      if (!first.hasHung()) throw error;
      await first.ended;
      if ((await running) === first) running = undefined;
      return (await browser()).take(size);
    }
  }

  function release() {
    inUse -= 1;
    if (inUse === 0) idle = setTimeout(close, idleMs).unref();
  }

  return {
    async open(size: HiddenWindowOptions): Promise<HiddenWindow> {
      clearTimeout(idle);
      inUse += 1;
      try {
        const window = await take(size);
        window.ended.then(release);
        return window;
      } catch (error) {
        release();
        throw error;
      }
    },
    close,
  };
}
export type HiddenWindows = ReturnType<typeof HiddenWindows>;
