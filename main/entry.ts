/**
 * The program's first file. It opens the browser as soon as it knows that the application does not run yet, and loads
 * everything else while the browser starts.
 */
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { bridge } from "#bridge/bridge.ts";
import { type AppWindow, blankPage, openWindow } from "#desktop/app-window.ts";
import { startBrowser } from "#desktop/browser.ts";
import { serveFolder } from "#desktop/files.ts";
import { findBrowser } from "#desktop/find-browser.ts";
import { takeInstance } from "#desktop/os/instance.ts";
import { takeAccount } from "./account.ts";
import { userDataFolder } from "./app-paths.ts";

const PAGE = "https://app.lessora.invalid/index.html";
const SCHEMES = ["lx-deck"];

interface StartOptions {
  userData: string;
  headless?: boolean;
}

/** Answers undefined when the application runs already; its window was brought to the front then. */
export async function start({ userData, headless }: StartOptions) {
  const account = takeAccount(process.env);
  let onSecondStart = () => {};
  const instance = await takeInstance(userData, () => onSecondStart());
  if (!instance) return undefined;

  const executable = findBrowser();
  const language = "vi";
  const app = blankPage("Lessora");
  const browser = await startBrowser({ executable, profile: join(userData, "browser"), headless, language, app });
  try {
    enableCompileCache(join(userData, "cache", "code"));
    const { startApp } = await import("./start-app.ts");
    const { isPackaged } = await import("./build-settings.ts");
    const { interfacePolicy } = await import("./windows/main-window.ts");
    const { HiddenWindows } = await import("#desktop/hidden-windows.ts");
    const { OsEncryption } = await import("#desktop/os/encryption.ts");
    const { copyText } = await import("#desktop/os/clipboard.ts");
    const { showOpenDialog, showSaveDialog } = await import("#desktop/os/dialogs.ts");
    const { showInFolder } = await import("#desktop/os/show-in-folder.ts");
    const { relaunchOnExit } = await import("#desktop/os/relaunch.ts");

    let window: AppWindow;
    const hidden = HiddenWindows({ executable, profile: join(userData, "hidden-browser"), language });
    const running = await startApp(
      {
        encryption: OsEncryption(
          isPackaged ? { service: "Lessora", account: "secrets" } : { keyFile: join(userData, "key") },
        ),
        openWindow: async (options) => {
          window = await openWindow(browser, {
            ...options,
            page: PAGE,
            schemes: SCHEMES,
            preload: bridge,
            development: !isPackaged,
          });
          return window;
        },
        openHiddenWindow: hidden.open,
        files: serveFolder(join(import.meta.dirname, "../dist/renderer"), [
          ["content-security-policy", interfacePolicy],
        ]),
        copyText: (text) => copyText(window.page, text),
        showOpenDialog,
        showSaveDialog,
        showInFolder,
        relaunchOnExit,
      },
      { userData, account },
    );
    onSecondStart = running.onSecondStart;
    return { ...running, browser };
  } catch (error) {
    browser.kill();
    throw error;
  }
}

/** The whole life of the process: it ends with code 0, or with 1 when the application could not start. */
export async function main(options: StartOptions) {
  try {
    const app = await start(options);
    if (app) {
      for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, app.quit);
      await app.ended;
    }
  } catch (error) {
    const { START_FAILURE_TITLE, startupFailureText } = await import("./start-failure.ts");
    const { showErrorBox } = await import("#desktop/os/error-box.ts");
    await showErrorBox(START_FAILURE_TITLE, startupFailureText(error));
    process.exit(1);
  }
  process.exit(0);
}

if (import.meta.main) await main({ userData: userDataFolder() });
