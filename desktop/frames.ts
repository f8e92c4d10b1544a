/** Puts the guard into a page and into every frame in it, and carries its reports here. Watches over the frames. */
import type { Browser } from "./browser.ts";
import { GUARD_WORLD, type GuardReport, guardPage, REPORT, silenceConsole } from "./guard.ts";
import { isBrowserKey } from "./keys.ts";
import { installMenu, type MenuReport } from "./menu.ts";
import { pageScript } from "./page-script.ts";
import type { Session } from "./protocol.ts";
import { endWhenRunaway } from "./watchdog.ts";

/** How often a window that is left alone looks whether it was moved. */
const BOUNDS_EVERY_MS = 3000;

/** The browser tells a page nothing of it, and leaves the frame grey. */
async function tellOfEnd(around: Session, frameId: string) {
  const { backendNodeId } = await around.send("DOM.getFrameOwner", { frameId });
  const { objectId } = (await around.send("DOM.resolveNode", { backendNodeId })).object;
  const functionDeclaration = `function () { this.dispatchEvent(new Event("error")) }`;
  await around.send("Runtime.callFunctionOn", { objectId, functionDeclaration });
  around.tell("Runtime.releaseObject", { objectId: objectId! });
}

export function GuardedFrames(
  page: Session,
  options: {
    browser: Pick<Browser, "session" | "watchUntil" | "ended">;
    development: boolean;
    menuCss: string;
    /** `from` tells which frame reports, and the session that reaches it. */
    onReport: (report: GuardReport | MenuReport, from: { session: Session; frame: string }) => void;
  },
) {
  /** Every page or frame that has a process of its own, with the guard's script contexts in it. */
  const sessions = new Map<Session, Map<number, string>>();
  const setting = {
    mac: process.platform === "darwin",
    development: options.development,
    boundsEveryMs: BOUNDS_EVERY_MS,
  };
  const guard = pageScript(guardPage, isBrowserKey, setting);
  const menu = pageScript(installMenu, options.menuCss);

  function install(session: Session) {
    const contexts = new Map<number, string>();
    sessions.set(session, contexts);
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name === GUARD_WORLD) contexts.set(context.id, context.auxData?.frameId);
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => contexts.delete(executionContextId));
    session.on("Runtime.executionContextsCleared", () => contexts.clear());
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      const frame = contexts.get(executionContextId);
      if (name === REPORT && frame) options.onReport(JSON.parse(payload), { session, frame });
    });
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const frame = options.browser.session(sessionId);
      const gone = Promise.withResolvers<void>();
      const off = session.on("Target.detachedFromTarget", (detached) => {
        if (detached.sessionId !== sessionId) return;
        off();
        sessions.delete(frame);
        gone.resolve();
      });
      options.browser.watchUntil(gone.promise);
      if (targetInfo.type === "iframe") {
        endWhenRunaway(frame, page, Promise.race([gone.promise, options.browser.ended]));
        frame.tell("Inspector.enable");
        // A frame that was removed meanwhile has nobody to tell.
        frame.on("Inspector.targetCrashed", () => tellOfEnd(session, targetInfo.targetId).catch(() => {}));
      }
      frame.tell("Page.addScriptToEvaluateOnNewDocument", { source: pageScript(silenceConsole), runImmediately: true });
      frame.tell("Page.setInterceptFileChooserDialog", { enabled: true });
      // A frame that is gone by then needs no guard.
      install(frame).catch(() => {});
    });
    return Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      // Nobody reads these stacks, and to collect one costs milliseconds while a page's scripts are new.
      session.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 }),
      session.send("Runtime.addBinding", { name: REPORT, executionContextName: GUARD_WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: session === page ? `${guard}; if (window === top) ${menu}` : guard,
        worldName: GUARD_WORLD,
        runImmediately: true,
      }),
      // A frame waits until its guard stands.
      session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
      session.send("Runtime.runIfWaitingForDebugger"),
    ]);
  }

  return {
    /** Settles when the next page to be loaded will have its guard. */
    ready: install(page),
    /** Runs an expression beside the guard of the page itself. */
    async inPage(frame: string, expression: string): Promise<unknown> {
      for (const [contextId, owner] of sessions.get(page)!) {
        if (owner !== frame) continue;
        const { result } = await page.send("Runtime.evaluate", {
          expression,
          contextId,
          awaitPromise: true,
          returnByValue: true,
        });
        return result.value;
      }
      return undefined;
    },
    /** Runs an expression beside every guard. */
    everywhere(expression: string) {
      for (const [session, contexts] of sessions) {
        for (const contextId of contexts.keys()) session.tell("Runtime.evaluate", { expression, contextId });
      }
    },
  };
}
