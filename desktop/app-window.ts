/** The one visible window of an application: a page of its own without tabs, address bar or any other page in it. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Browser } from "./browser.ts";
import { BrowserError } from "./browser-error.ts";
import { type AnswerPage, Channel, type Preload } from "./channel.ts";
import { GuardedFrames } from "./frames.ts";
import type { ContextFacts, GuardReport } from "./guard.ts";
import {
  drawn,
  type EditAction,
  itemAt,
  MENU_CSS,
  type MenuEntry,
  type MenuReport,
  type StandardAction,
} from "./menu.ts";
import { type PlacementOptions, WindowPlacement } from "./placement.ts";
import { ProtocolError, type Session } from "./protocol.ts";
import { answerRequests, type Serve } from "./requests.ts";
import { ownAddress } from "./schemes.ts";

export interface WindowOptions extends PlacementOptions {
  /** Address of the page. Only a change of its query or fragment leads elsewhere. */
  page: string;
  /** Answers a request of the page or of a frame in it; what it does not answer is refused. */
  serve: Serve;
  /** The application's own URL schemes, see `ownAddress`. */
  schemes?: readonly string[];
  /** May the frame that shows `from` go to `target`? Without it, no frame shows anything. */
  allowFrame?: (from: string, target: string) => boolean;
  preload: Preload;
  answer: AnswerPage;
  contextMenu?: (facts: ContextFacts) => readonly MenuEntry[];
  menuCss?: string;
  /** Lets the browser's keys for reloading and for its developer tools work. */
  development?: boolean;
  /** What the standard actions "quit" and "about" do. */
  quit?: () => void;
  about?: () => void;
}

/** A first page for `startBrowser`: blank, with the window's title, until the real one is there. */
export const blankPage = (title: string, colour = "#fff") =>
  `data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html><title>${title}</title><body style="background:${colour}">`)}`;

/**
 * Forbids a page what only a browser's page may do: pop-ups, dialogs, downloads, links to other programs. Its frames show
 * nothing that needs no request, which nobody would be asked about.
 */
const SANDBOX: [string, string] = [
  "content-security-policy",
  "sandbox allow-scripts allow-same-origin allow-forms; frame-src http: https:",
];

/** What the application's own page may do without being asked about it. Everything else is refused, and so is a frame. */
const PERMISSIONS = [
  "audioCapture",
  "videoCapture",
  "notifications",
  "clipboardReadWrite",
  "clipboardSanitizedWrite",
  "localFonts",
  "windowManagement",
  "wakeLockScreen",
] as const;

/** How long a browser that answers may take to show the page. */
const OPENS_WITHIN_MS = 45_000;
/** How often it is asked meanwhile why it does not hand over its window. */
const ASK_WHY_MS = 500;

/** Four crashes in this time end the window. */
const CRASHES_WITHIN_MS = 60_000;

const EDITS = new Set<StandardAction>(["undo", "redo", "cut", "copy", "paste", "selectAll"] satisfies EditAction[]);

const CLIPBOARD_HOLDS_SOMETHING = "navigator.clipboard.read().then((items) => items.length > 0)";

const mac = process.platform === "darwin";

const withoutQuery = (url: string) => url.split(/[?#]/, 1)[0];

/** Where a frame stands in the window's page. */
async function frameOffset(page: Session, frameId: string) {
  const { backendNodeId } = await page.send("DOM.getFrameOwner", { frameId });
  const { model } = await page.send("DOM.getBoxModel", { backendNodeId });
  return { x: model.content[0]!, y: model.content[1]! };
}

/** Where the developer tools are forbidden, a browser answers, but keeps its pages to itself. It says so only when asked. */
async function refuseIfForbidden(root: Session, isHandedOver: () => boolean) {
  for (;;) {
    await sleep(ASK_WHY_MS, undefined, { ref: false });
    if (isHandedOver()) return;
    const { targetInfos } = await root.send("Target.getTargets");
    const targetId = targetInfos.find(({ type, attached }) => type === "page" && !attached)?.targetId;
    if (targetId) await root.send("Target.attachToTarget", { targetId, flatten: true });
  }
}

/**
 * Takes over the window that `browser` opened at its start and shows the page in it. A browser that cannot is ended, and a
 * `BrowserError` tells why.
 */
export async function openWindow(browser: Browser, options: WindowOptions) {
  const failed = Promise.withResolvers<never>();
  const fail = (reason: BrowserError["reason"]) => failed.reject(new BrowserError(reason));
  let late: NodeJS.Timeout | undefined;
  const limited = browser.ready.then(() => {
    late = setTimeout(fail, OPENS_WITHIN_MS, "silent");
    return failed.promise;
  });
  try {
    return await Promise.race([takeOver(browser, options, fail), limited]);
  } catch (error) {
    browser.kill();
    throw error instanceof ProtocolError ? new BrowserError("ended", error.message) : error;
  } finally {
    clearTimeout(late);
  }
}
export type AppWindow = Awaited<ReturnType<typeof openWindow>>;

/** `fail` counts only until the page is there. */
async function takeOver(browser: Browser, options: WindowOptions, fail: (reason: BrowserError["reason"]) => void) {
  const home = withoutQuery(options.page)!;
  const origin = new URL(home).origin;
  const root = browser.browser;
  let main = "";
  let shown = "";
  /** Settles when the page will find its channel and its guard. */
  const prepared = Promise.withResolvers<unknown>();
  prepared.promise.catch(() => {});

  answerRequests(root, async ({ url: written, frame, from }) => {
    const url = ownAddress(written, options.schemes ?? []);
    if (from !== undefined && frame === main) {
      if (withoutQuery(url) !== home) return undefined;
      // The page gets a process of its own, which takes over only what the blank one has already answered.
      await prepared.promise;
      const found = await options.serve(url);
      return found && { ...found, headers: [...found.headers, SANDBOX] };
    }
    if (from !== undefined && !options.allowFrame?.(ownAddress(from, options.schemes ?? []), url)) return undefined;
    return options.serve(url);
  }).catch(() => {});
  root.tell("Browser.setDownloadBehavior", { behavior: "deny" });
  root.tell("Browser.grantPermissions", { origin, permissions: [...PERMISSIONS] });
  const opened = new Promise<string>((resolve) => {
    root.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      if (targetInfo.type !== "page" || targetInfo.url.startsWith("devtools:")) return;
      if (!main) {
        main = targetInfo.targetId;
        resolve(sessionId);
        // A second page is the browser's own idea, whatever made it.
      } else if (targetInfo.targetId !== main) root.tell("Target.closeTarget", { targetId: targetInfo.targetId });
    });
  });
  root.tell("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true });

  await browser.ready;
  refuseIfForbidden(root, () => main !== "").catch(({ message }) => message.endsWith("Not allowed") && fail("policy"));
  const session = await Promise.race([opened, browser.ended.then(() => Promise.reject(new BrowserError("ended")))]);
  const page = browser.session(session);
  const closed = Promise.race([
    browser.ended,
    new Promise<void>((resolve) => {
      root.on("Target.detachedFromTarget", (gone) => gone.sessionId === session && resolve());
    }),
  ]);
  // The browser may outlive its last window, on a Mac it always does.
  closed.then(() => browser.close());

  const frames = GuardedFrames(page, {
    browser,
    development: options.development ?? false,
    menuCss: options.menuCss ?? MENU_CSS,
    onReport: (report, from) => void onReport(report, from).catch(() => {}),
  });
  const channel = Channel(page, {
    preload: options.preload,
    answer: options.answer,
    isTrusted: ({ frame, origin: from }) => frame === main && from === origin && shown === home,
  });
  prepared.resolve(Promise.all([frames.ready, channel.ready]));
  page.on("Page.frameNavigated", ({ frame }) => {
    if (frame.parentId) return;
    shown = withoutQuery(frame.url)!;
    // Only the first page (data:) and addresses that need no request (about:, blob:) can get here.
    if (shown !== home && !shown.startsWith("data:")) page.tell("Page.navigate", { url: options.page });
  });
  /** When the page crashed. One that does it again and again will not recover. */
  const crashes: number[] = [];
  page.tell("Inspector.enable");
  page.on("Inspector.targetCrashed", () => {
    crashes.push(Date.now());
    if (Date.now() - (crashes.at(-4) ?? 0) >= CRASHES_WITHIN_MS)
      return page.tell("Page.navigate", { url: options.page });
    fail("ended");
    browser.close();
  });

  const loaded = new Promise<void>((resolve) => {
    const onLoaded = () => shown === home && resolve();
    page.on("Page.domContentEventFired", onLoaded);
    // A page that leaves while it still loads never gets that far.
    page.on("Page.frameStoppedLoading", onLoaded);
  });
  page.send("Page.navigate", { url: options.page }).then(
    ({ errorText }) => errorText === "net::ERR_BLOCKED_BY_ADMINISTRATOR" && fail("blocked"),
    () => {},
  );
  const placement = WindowPlacement(root, page, main, options);
  // A window that the user has closed already needs no place.
  await placement.start().catch(() => {});

  let menu: { entries: readonly MenuEntry[]; target: Session } | undefined;
  async function openMenu(entries: readonly MenuEntry[], at: { x: number; y: number }, target = page) {
    if (entries.length === 0) return;
    menu = { entries, target };
    frames.everywhere("globalThis.menuIsOpen = true");
    await frames.inPage(main, `openMenu(${JSON.stringify(drawn(entries, mac))}, ${at.x}, ${at.y})`);
  }

  async function perform(action: StandardAction, target: Session) {
    if (EDITS.has(action)) await target.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [action] });
    else if (action === "reload") await page.send("Page.reload");
    else if (action === "developerTools") await root.send("Target.openDevTools", { targetId: main });
    else if (action === "minimize" || action === "hide") await placement.minimize();
    else if (action === "zoom") await placement.toggleMaximized();
    else if (action === "about") options.about?.();
    else if (action === "quit" && options.quit) options.quit();
    else await browser.close();
  }

  async function onReport(report: GuardReport | MenuReport, from: { session: Session; frame: string }) {
    if (report.type === "bounds") await placement.follow(report.bounds, report.fullScreen);
    else if (report.type === "menu-key") await frames.inPage(main, `menuKey(${JSON.stringify(report.key)})`);
    else if (report.type === "press") await frames.inPage(main, "closeMenu()");
    else if (report.type === "menu-closed") {
      const { entries, target } = menu!;
      menu = undefined;
      frames.everywhere("globalThis.menuIsOpen = false");
      const item = report.place === null ? undefined : itemAt(entries, report.place);
      if (typeof item?.action === "function") item.action();
      else if (item) await perform(item.action, target);
    } else {
      const { facts } = report;
      const offset = from.frame === main ? { x: 0, y: 0 } : await frameOffset(page, from.frame);
      const canPaste = facts.isEditable && (await frames.inPage(main, CLIPBOARD_HOLDS_SOMETHING)) !== false;
      const entries = options.contextMenu?.({ ...facts, canPaste }) ?? [];
      await openMenu(entries, { x: report.x + offset.x, y: report.y + offset.y }, from.session);
    }
  }

  await Promise.race([loaded, closed]);
  if (browser.hasDied()) throw new BrowserError("ended");
  return {
    /** The page's own session, for tests and measurements. */
    page,
    /** Sends to the page without being asked. */
    send: channel.send,
    closed,
    close: () => placement.lastLook().then(browser.close),
    focus: placement.focus,
    isFullScreen: placement.isFullScreen,
    /** Opens a menu at a point of the page. */
    popUpMenu: (entries: readonly MenuEntry[], at: { x: number; y: number }) =>
      void openMenu(entries, at).catch(() => {}),
  };
}
