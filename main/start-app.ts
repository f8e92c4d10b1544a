/**
 * Starts the application on a desktop that the entry hands in, and ends it in order: the window first, so that its page
 * can still save what it holds, then the services, the store last.
 */
import { hostname } from "node:os";
import { setTimeout as sleep } from "node:timers/promises";
import { CodedError } from "#core/base/coded-error.ts";
import { readAppState, type WindowPlacement, writeAppState } from "#data/app/state.ts";
import { type KillGroupAfterUs, setGroupKiller } from "./ai/local/process.ts";
import { type ComposedApp, composeApp } from "./compose-app.ts";
import { backendUrl, devBackendWarning } from "./host/addresses.ts";
import { AppPaths } from "./host/app-paths.ts";
import { appVersion, isPackaged, resourcesPath } from "./host/build-settings.ts";
import { builtPage } from "./host/built-pages.ts";
import { reportDiagnostic, reportOnConsole } from "./host/diagnostics.ts";
import { answerCommands, sendChange, sendStreamEvent } from "./host/page-channel.ts";
import type { Account, OsEncryption } from "./host/secrets.ts";
import type { ShellServices } from "./host/shell-services.ts";
import { textBoxScript } from "./teach/slides/page-scripts.ts";
import { openDeckCheckWindow } from "./windows/deck-check-window.ts";
import { DeckDocStore } from "./windows/deck-docs.ts";
import type { OpenHiddenWindow } from "./windows/hidden-window.ts";
import { MainWindow, type Serve, type VisibleWindow, type VisibleWindowOptions } from "./windows/main-window.ts";
import { applicationMenu } from "./windows/menus.ts";
import { openPageWindow } from "./windows/page-window.ts";
import { PrintServices } from "./windows/print-services.ts";

type Answer = ReturnType<typeof answerCommands>;

/** What the application needs of the system that it runs on. */
export interface Desktop
  extends Pick<ShellServices, "showSaveDialog" | "showOpenDialog" | "discardWindowData" | "renewWindows"> {
  encryption: OsEncryption;
  /** `quit` is what the window's menu does to end the application. */
  openWindow(options: VisibleWindowOptions & { answer: Answer; quit: () => void }): Promise<VisibleWindow>;
  openHiddenWindow: OpenHiddenWindow;
  /** Serves the files of the interface. */
  files: Serve;
  copyText(text: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Starts the application once more as soon as this process has ended. */
  relaunchOnExit(): void;
  killGroupAfterUs: KillGroupAfterUs;
}

/** Work that does not end by then is cut off: nothing is lost by it, and a stuck one would keep the next start out. */
const STOP_MS = 20_000;
/** What the teacher pressed last is still done. A command that waits for a file dialog may never end. */
const LAST_COMMANDS_MS = 10_000;

const saveWindowBounds = (appStateFile: string) => (window: WindowPlacement) => {
  try {
    writeAppState(appStateFile, { window });
  } catch (error) {
    reportOnConsole("could not save the window bounds", error);
  }
};

function refuseDialog(error: Error): never {
  if (error.name === "DialogOpen") throw new CodedError("DIALOG_OPEN");
  reportDiagnostic({ area: "shell", step: "dialog", error });
  throw new CodedError("DIALOG_UNAVAILABLE");
}

/** A backend service for one run, with the account that opens it. Nothing of it is remembered. */
export type BorrowedBackend = { url: string; account: Account };

export async function startApp(
  desktop: Desktop,
  run: { userData: string; account: Account; backend?: BorrowedBackend },
) {
  const { userData, account, backend } = run;
  let window: MainWindow | undefined;
  let ending: Promise<void> | undefined;
  const currentWindow = () => window;
  const quit = () => (ending ??= end());
  const relaunch = () => {
    desktop.relaunchOnExit();
    quit();
  };

  setGroupKiller(desktop.killGroupAfterUs);
  const { platform } = process;
  const env = backend ? { ...process.env, BACKEND_URL: backend.url } : process.env;
  const warning = devBackendWarning({ isPackaged, ...backendUrl(env) });
  if (warning) console.warn(warning);

  const shell: ShellServices = {
    copyText: desktop.copyText,
    relaunch,
    showSaveDialog: (options) => desktop.showSaveDialog(options).catch(refuseDialog),
    showOpenDialog: (options) => desktop.showOpenDialog(options).catch(refuseDialog),
    discardWindowData: desktop.discardWindowData,
    renewWindows: desktop.renewWindows,
    showItemInFolder: (path) => void desktop.showInFolder(path).catch(() => {}),
    ...PrintServices({ open: desktop.openHiddenWindow, textBoxScript }),
    openPageWindow: openPageWindow(desktop.openHiddenWindow, builtPage("pages/index.html")),
    openDeckCheckWindow: openDeckCheckWindow(desktop.openHiddenWindow),
    // The library that reads pictures is large, and few starts need it.
    normalizeLogo: async (picture) => (await import("./teach/templates/pixels.ts")).normalizeLogo(picture),
    meanLuminance: async (picture) => (await import("./teach/templates/pixels.ts")).meanLuminance(picture),
    isFullScreen: () => window?.isFullScreen() ?? false,
    showAppMenu: (at) => window?.popUpMenu(menu, at),
  };
  const deckDocs = DeckDocStore();
  const app: ComposedApp = composeApp({
    account,
    deckDocs,
    paths: AppPaths(userData),
    encryption: desktop.encryption,
    emit: sendChange(currentWindow),
    emitStream: sendStreamEvent(currentWindow),
    shell,
    env,
    isPackaged,
    appVersion,
    platform,
    glass: false,
    deviceName: hostname(),
    resourcesPath,
    borrowedAccount: backend?.account,
  });
  const { core } = app;
  const menu = applicationMenu({ platform, isPackaged, onShowTour: () => core.emit("help") });

  async function end() {
    window?.savePlacement();
    await window?.close();
    let late: NodeJS.Timeout | undefined;
    const tooLate = new Promise<never>((_, reject) => {
      late = setTimeout(() => reject(new DOMException("", "TimeoutError")), STOP_MS);
    });
    const lastCommands = Promise.race([Promise.allSettled(underWay), sleep(LAST_COMMANDS_MS)]);
    await Promise.race([app.stop(lastCommands), tooLate]).catch((error) => reportOnConsole("stop failed", error));
    clearTimeout(late);
    await app.installOnQuit();
  }

  const { appStateFile } = core.paths;
  const asked = Promise.withResolvers<boolean>();
  const answerCommand = answerCommands(app.handlers);
  const underWay = new Set<ReturnType<Answer>>();
  const answer: Answer = (channel, question) => {
    asked.resolve(true);
    const answered = answerCommand(channel, question);
    underWay.add(answered);
    answered.finally(() => underWay.delete(answered));
    return answered;
  };
  window = await MainWindow({
    open: (options) => desktop.openWindow({ ...options, answer, quit }),
    files: desktop.files,
    deckDocs,
    saved: readAppState(appStateFile).window ?? undefined,
    onSave: saveWindowBounds(appStateFile),
    onFullScreen: () => core.emit("window"),
  });
  // Closed by the teacher, or gone with its browser.
  const ended = window.closed.then(quit);
  app.start();

  return {
    /** Settles when the application has ended its work, whoever asked for it. */
    ended,
    /** True once the interface has sent its first command; false when the application ends without one. */
    interfaceRuns: Promise.race([asked.promise, ended.then(() => false)]),
    quit,
    /** For a start while the application runs already. One that is just ending starts anew. */
    onSecondStart() {
      if (ending) desktop.relaunchOnExit();
      else window?.focus().catch(() => {});
    },
  };
}
