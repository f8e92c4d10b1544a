/** A window that comes back by itself, in a new browser, when its own had stopped answering and was killed. */
import { type AppWindow, openWindow, type WindowOptions } from "./app-window.ts";
import type { Browser } from "./browser.ts";

export type LastingWindow = AppWindow & {
  /** Closes the window's browser, and opens the window again in a new one. */
  renew(): Promise<void>;
};

/** It comes back on its first page, away from the frame that took the browser down. */
export async function openLastingWindow(
  first: Browser,
  startAnother: () => Promise<Browser>,
  options: WindowOptions,
): Promise<LastingWindow> {
  let browser = first;
  let window = await openWindow(browser, options);
  let closing = false;
  let retired: Browser | undefined;

  async function last() {
    await window.closed;
    while ((browser.hasHung() || browser === retired) && !closing) {
      await browser.ended;
      browser = await startAnother();
      if (closing) return browser.close();
      window = await openWindow(browser, options);
      await window.closed;
    }
  }
  // A window that cannot come back is closed.
  const closed = last().catch(() => browser.close());

  return {
    get page() {
      return window.page;
    },
    send: (channel, value) => window.send(channel, value),
    closed,
    async close() {
      closing = true;
      await window.close();
      await browser.close();
      await closed;
    },
    renew() {
      retired = browser;
      return window.close();
    },
    focus: () => window.focus(),
    isFullScreen: () => window.isFullScreen(),
    popUpMenu: (entries, at) => window.popUpMenu(entries, at),
  };
}
