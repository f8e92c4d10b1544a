/** The one visible window of an application: a page of its own without tabs, address bar or any other page in it. */
import type { Browser } from "./browser.ts";
import { type AnswerPage, Channel, type Preload } from "./channel.ts";
import { answerRequests, type PageAnswer } from "./requests.ts";

export interface WindowOptions {
  /** Address of the page. Only a change of its query or fragment leads elsewhere. */
  page: string;
  /** Answers a request of the page or of a frame in it; what it does not answer is refused. */
  serve: (url: string) => PageAnswer | undefined | Promise<PageAnswer | undefined>;
  /** May the frame that shows `current` go to `target`? Without it, no frame shows anything. */
  allowFrame?: (current: string, target: string) => boolean;
  preload: Preload;
  answer: AnswerPage;
}

/** A first page for `startBrowser`: blank, with the window's title, until the real one is there. */
export const blankPage = (title: string, colour = "#fff") =>
  `data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html><title>${title}</title><body style="background:${colour}">`)}`;

/** Forbids a page what only a browser's page may do: pop-ups, dialogs, downloads, links to other programs. */
const SANDBOX: [string, string] = ["content-security-policy", "sandbox allow-scripts allow-same-origin allow-forms"];

const withoutQuery = (url: string) => url.split(/[?#]/, 1)[0];

/** Takes over the window that `browser` opened at its start and shows the page in it. */
export async function openWindow(browser: Browser, options: WindowOptions) {
  const home = withoutQuery(options.page);
  const opened = new Promise<{ session: string; target: string }>((resolve) => {
    browser.browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      if (targetInfo.type === "page") resolve({ session: sessionId, target: targetInfo.targetId });
    });
  });
  let main = "";
  answerRequests(browser.browser, async ({ url, page }) => {
    if (page?.frame === main) {
      if (withoutQuery(url) !== home) return undefined;
      const found = await options.serve(url);
      return found && { ...found, headers: [...found.headers, SANDBOX] };
    }
    if (page && !options.allowFrame?.(page.current, url)) return undefined;
    return options.serve(url);
  }).catch(() => {});
  browser.browser.tell("Browser.setDownloadBehavior", { behavior: "deny" });
  browser.browser.tell("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true });

  const { session, target } = await opened;
  main = target;
  const page = browser.session(session);
  page.tell("Page.enable");
  const channel = Channel(page, {
    preload: options.preload,
    answer: options.answer,
    isTrusted: ({ frame, origin }) => frame === main && origin === new URL(options.page).origin,
  });
  const loaded = new Promise<void>((resolve) => page.on("Page.domContentEventFired", () => resolve()));
  await page.send("Page.navigate", { url: options.page });
  await loaded;

  return { page, send: channel.send };
}
export type AppWindow = Awaited<ReturnType<typeof openWindow>>;
