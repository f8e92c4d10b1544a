/** One window that nobody sees, for a page that computes, prints or draws. */
import { basename, dirname } from "node:path";
import type { Browser } from "./browser.ts";
import { serveFolder } from "./files.ts";
import { GUARD_WORLD, silenceConsole } from "./guard.ts";
import { pageScript } from "./page-script.ts";
import type { Session } from "./protocol.ts";
import { type Serve, servePage } from "./requests.ts";

export interface HiddenWindowOptions {
  /** The page's viewport in CSS pixels. */
  width: number;
  height: number;
  /** Pixels of a captured picture for each CSS pixel. */
  scale?: number;
}

/** Where a page believes that it is. The address exists nowhere else. */
const ORIGIN = "https://page.invalid";

/** What a script in a page failed with. The message begins with the name of the page's own error. */
export class PageScriptError extends Error {
  override name = "PageScriptError";
}

/** Addresses that need no request (about:, blob:) cannot be refused from outside. */
const STAY = `navigation.addEventListener("navigate", (event) => event.destination.sameDocument || event.preventDefault())`;

async function evaluate(page: Session, expression: string): Promise<unknown> {
  const { result, exceptionDetails } = await page.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  if (!exceptionDetails) return result.value;
  const thrown = exceptionDetails.exception;
  throw new PageScriptError(thrown?.description ?? String(thrown?.value ?? exceptionDetails.text));
}

export async function HiddenWindow(browser: Browser) {
  const root = browser.browser;
  // A context of its own is a storage of its own, and with it a process that no other window shares.
  const { browserContextId } = await root.send("Target.createBrowserContext", { disposeOnDetach: true });
  // To grant nothing refuses everything, without a question that nobody could see.
  root.tell("Browser.grantPermissions", { permissions: [], browserContextId });
  const { targetId } = await root.send("Target.createTarget", {
    url: "about:blank",
    browserContextId,
    newWindow: true,
  });
  const { sessionId } = await root.send("Target.attachToTarget", { targetId, flatten: true });
  const page = browser.session(sessionId);

  let serve: Serve = () => undefined;
  let home = "";
  const { promise: ended, resolve: finish } = Promise.withResolvers<string>();
  /** Work that the window's end interrupts fails at once, whether or not the browser says so. */
  async function whileOpen<T>(work: Promise<T>) {
    try {
      return await Promise.race([
        work,
        ended.then((reason) => Promise.reject<T>(new Error(`The window ended: ${reason}.`))),
      ]);
    } catch (error) {
      throw browser.hasHung() ? new DOMException("The browser stopped answering.", "TimeoutError") : error;
    }
  }
  page.on("Inspector.targetCrashed", () => finish("crashed"));
  root.on("Target.detachedFromTarget", (gone) => gone.sessionId === sessionId && finish("closed"));
  browser.ended.then(() => finish("killed"));

  await Promise.all([
    page.send("Inspector.enable"),
    page.send("Page.enable"),
    page.send("Page.setInterceptFileChooserDialog", { enabled: true }),
    page.send("Page.addScriptToEvaluateOnNewDocument", { source: pageScript(silenceConsole) }),
    page.send("Page.addScriptToEvaluateOnNewDocument", { source: STAY, worldName: GUARD_WORLD }),
  ]);

  async function load(url: string, answer: Serve) {
    home = url;
    serve = answer;
    const loaded = new Promise<void>((resolve) => page.on("Page.loadEventFired", () => resolve()));
    const { errorText } = await whileOpen(page.send("Page.navigate", { url }));
    if (errorText) throw new Error(`The page did not load: ${errorText}`);
    await whileOpen(loaded);
  }

  return {
    /** The id of the page's own frame. */
    frame: targetId,

    resize({ width, height, scale = 1 }: HiddenWindowOptions) {
      page.tell("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: scale, mobile: false });
    },

    /** Answers a request of the page. It cannot leave for another page by itself. */
    answer: (url: string, isPage: boolean) => (isPage && url !== home ? undefined : serve(url)),

    /**
     * Shows an HTML file and settles when everything in it has loaded. The page reaches no other file, or with
     * `withFolder` those beside it.
     */
    async loadFile(file: string, { withFolder = false } = {}) {
      const folder = serveFolder(dirname(file));
      const url = `${ORIGIN}/${encodeURIComponent(basename(file))}`;
      await load(url, (wanted) => (withFolder || wanted === url ? folder(wanted) : undefined));
    },

    /** Shows a page that is given as text. */
    loadText: (html: string) => load(`${ORIGIN}/`, servePage(html)),

    /** The value of an expression in the page, once its promise has settled. Only JSON values cross. */
    evaluate: (expression: string) => whileOpen(evaluate(page, expression)),

    /** Prints with the page's own CSS page size, backgrounds included. */
    async printToPdf(): Promise<Uint8Array> {
      const { data } = await whileOpen(
        page.send("Page.printToPDF", { preferCSSPageSize: true, printBackground: true }),
      );
      return Buffer.from(data, "base64");
    },

    /** A PNG of the viewport, or of its first `width` × `height` CSS pixels. */
    async capture(size?: { width: number; height: number }): Promise<Uint8Array> {
      const clip = size && { x: 0, y: 0, ...size, scale: 1 };
      const shot = page.send("Page.captureScreenshot", { format: "png", clip, captureBeyondViewport: !!clip });
      const { data } = await whileOpen(shot);
      return Buffer.from(data, "base64");
    },

    /** Settles with the reason when the window has ended: "closed", "crashed" or "killed". */
    ended,

    /** Ends the page's process by force, whatever it is doing. */
    crash: () => page.tell("Page.crash"),

    destroy() {
      finish("closed");
      root.tell("Target.disposeBrowserContext", { browserContextId });
    },
  };
}
export type HiddenWindow = Awaited<ReturnType<typeof HiddenWindow>>;
