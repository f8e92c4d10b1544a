/**
 * The program's first file. It opens the browser as soon as it knows that the application does not run yet, and loads
 * everything else while the browser starts: hence the imports where they are used.
 */
import { mkdirSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import type { AppWindow } from "#desktop/app-window.ts";
import type { Browser } from "#desktop/browser.ts";
import type { BorrowedBackend } from "./start-app.ts";

const PAGE = "https://app.lessora.invalid/index.html";

interface StartOptions {
  userData: string;
  headless?: boolean;
  backend?: BorrowedBackend;
}

/** Answers undefined when the application runs already; its window was brought to the front then. */
export async function start({ userData, headless, backend }: StartOptions) {
  // Other users of a shared computer have no business with a teacher's tests.
  mkdirSync(userData, { recursive: true, mode: 0o700 });
  enableCompileCache(join(userData, "cache", "code"));
  const { takeAccount } = await import("./app/account.ts");
  const account = takeAccount(process.env);
  const { takeInstance } = await import("#desktop/os/instance.ts");
  let onSecondStart = () => {};
  const instance = await takeInstance(userData, () => onSecondStart());
  if (!instance) return undefined;

  let browser: Browser | undefined;
  try {
    const { findBrowser } = await import("#desktop/find-browser.ts");
    const { startBrowser } = await import("#desktop/browser.ts");
    const program = { executable: findBrowser(process.env.LESSORA_BROWSER), language: "vi" };
    const app = "data:text/html,<title>Lessora</title>";
    const startVisible = async () =>
      (browser = await startBrowser({ ...program, profile: join(userData, "browser"), headless, app }));
    const visible = await startVisible();

    const { startApp } = await import("./start-app.ts");
    const { isPackaged } = await import("./host/build-settings.ts");
    const { builtPage } = await import("./host/built-pages.ts");
    const { installation } = await import("./updates/installation.ts");
    const { interfacePolicy } = await import("./windows/main-window.ts");
    const { bridge } = await import("#bridge/bridge.ts");
    const { openLastingWindow } = await import("#desktop/lasting-window.ts");
    const { serveFolder } = await import("#desktop/files.ts");
    const { HiddenWindows } = await import("#desktop/hidden-windows.ts");
    const { copyText } = await import("#desktop/os/clipboard.ts");
    const { showOpenDialog, showSaveDialog } = await import("#desktop/os/dialogs.ts");
    const { OsEncryption } = await import("#desktop/os/encryption.ts");
    const { relaunchOnExit } = await import("#desktop/os/relaunch.ts");
    const { showInFolder } = await import("#desktop/os/show-in-folder.ts");

    let window: AppWindow;
    const hidden = HiddenWindows({ ...program, profile: join(userData, "hidden-browser") });
    const running = await startApp(
      {
        encryption: OsEncryption(
          isPackaged ? { service: "Lessora", account: "secrets" } : { keyFile: join(userData, "key") },
        ),
        openWindow: async (options) => {
          const development = !isPackaged;
          window = await openLastingWindow(visible, startVisible, {
            ...options,
            page: PAGE,
            schemes: ["lx-deck"],
            preload: bridge,
            development,
          });
          return window;
        },
        openHiddenWindow: hidden.open,
        files: serveFolder(builtPage("renderer"), [["content-security-policy", interfacePolicy]]),
        copyText: (text) => copyText(window.page, text),
        showOpenDialog,
        showSaveDialog,
        showInFolder,
        // The launcher knows which version is the current one by then.
        relaunchOnExit: () => relaunchOnExit(installation?.launcher),
      },
      { userData, account, backend },
    );
    onSecondStart = running.onSecondStart;
    const ended = running.ended.then(hidden.close).then(instance.release);
    const quit = () => {
      running.quit();
      return ended;
    };
    return { browser: visible, ended, quit };
  } catch (error) {
    browser?.kill();
    instance.release();
    throw error;
  }
}

/** The whole life of the process: it ends with code 0, or with 1 when the application could not start. */
export async function main(options: StartOptions) {
  const { reportDiagnostic, reportOnConsole } = await import("./host/diagnostics.ts");
  const fault = Promise.withResolvers<never>();
  // A fault in work that nobody waits for ends a start, but must not take an open window away.
  process.on("uncaughtException", (error) => {
    fault.reject(error);
    reportOnConsole("unexpected failure", error);
    reportDiagnostic({ area: "process", step: "uncaught", error });
  });
  // A signal that comes during the start is obeyed once that is done.
  const told = new Promise((resolve) => {
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, resolve);
  });
  try {
    const app = await Promise.race([start(options), fault.promise]);
    if (app) {
      told.then(app.quit);
      await app.ended;
    }
  } catch (error) {
    told.then(() => process.exit(1));
    const { START_FAILURE_TITLE, startupFailureText } = await import("./start-failure.ts");
    const { showErrorBox } = await import("#desktop/os/error-box.ts");
    await showErrorBox(START_FAILURE_TITLE, startupFailureText(error));
    process.exit(1);
  }
  process.exit(0);
}

if (import.meta.main) {
  const { userDataFolder } = await import("./host/app-paths.ts");
  await main({ userData: userDataFolder() });
}
