/** The browser of the hidden windows: it starts with the first of them and ends when none was open for a while. */
import { type Browser, type BrowserOptions, startBrowser } from "./browser.ts";
import { HiddenWindow, type HiddenWindowOptions } from "./hidden-window.ts";
import { answerRequests } from "./requests.ts";

const FLAGS = [
  "--mute-audio",
  "--hide-scrollbars",
  "--force-color-profile=srgb",
  // Scenes are drawn without a graphics card too.
  "--enable-unsafe-swiftshader",
  // A hidden page runs as fast as a visible one.
  "--disable-renderer-backgrounding",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
];

/** No pop-ups, dialogs, downloads or other programs. */
const SANDBOX: [string, string] = ["content-security-policy", "sandbox allow-scripts allow-same-origin"];

export function HiddenWindows(options: Omit<BrowserOptions, "headless" | "app" | "flags"> & { idleMs?: number }) {
  const { idleMs = 60_000, ...browserOptions } = options;
  const windows = new Map<string, HiddenWindow>();
  let running: Promise<Browser> | undefined;
  let opening = 0;
  let idle: NodeJS.Timeout | undefined;

  async function start() {
    const browser = await startBrowser({ ...browserOptions, headless: true, flags: FLAGS });
    await browser.ready;
    browser.browser.tell("Browser.setDownloadBehavior", { behavior: "deny" });
    await answerRequests(browser.browser, async ({ url, frame, from }) => {
      const found = await windows.get(frame)?.answer(url, from !== undefined);
      return found && { ...found, headers: [...found.headers, SANDBOX] };
    });
    return browser;
  }

  async function close() {
    clearTimeout(idle);
    const closing = running;
    running = undefined;
    const browser = await closing?.catch(() => undefined);
    await browser?.close();
  }

  function closeWhenIdle() {
    clearTimeout(idle);
    if (windows.size === 0 && opening === 0) idle = setTimeout(close, idleMs).unref();
  }

  /** The running browser, or a new one when there is none or it died. */
  function browser() {
    if (running) return running;
    const started = start();
    running = started;
    const forget = () => {
      if (running === started) running = undefined;
    };
    started.then(({ ended }) => ended).then(forget, forget);
    return started;
  }

  return {
    async open(window: HiddenWindowOptions): Promise<HiddenWindow> {
      clearTimeout(idle);
      opening += 1;
      try {
        const opened = await HiddenWindow(await browser(), window);
        windows.set(opened.frame, opened);
        opened.ended.then(() => {
          windows.delete(opened.frame);
          closeWhenIdle();
        });
        return opened;
      } finally {
        opening -= 1;
        closeWhenIdle();
      }
    },
    /** Ends the browser and with it every hidden window. The next `open` starts another. */
    close,
  };
}
export type HiddenWindows = ReturnType<typeof HiddenWindows>;
