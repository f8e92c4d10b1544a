/**
 * The program's first file. It opens the browser as soon as it knows that the application does not run yet, and loads
 * everything else while the browser starts: hence the imports where they are used.
 */
import { existsSync, mkdirSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { WindowOptions } from "#desktop/app-window.ts";
import type { Browser } from "#desktop/browser.ts";
import type { LastingWindow } from "#desktop/lasting-window.ts";
import { AppPaths, userDataFolder } from "./host/app-paths.ts";
import { appVersion, isPackaged, resourcesPath } from "./host/build-settings.ts";
import type { BorrowedBackend } from "./start-app.ts";
import { installation, versionIn } from "./updates/installation.ts";

const PAGE = "https://app.lessora.invalid/index.html";
/** How long a start may go on after the process was told to end. */
const LET_START_MS = 3000;

interface StartOptions {
  userData: string;
  headless?: boolean;
  backend?: BorrowedBackend;
}

/** This is a release that has never started here. The version before it waits to see how that goes, and tells of a failure. */
const isOnTrial = () =>
  installation !== undefined &&
  versionIn(installation.nextFile) === appVersion &&
  versionIn(installation.currentFile) !== appVersion;

/** Starts the release that was installed, if there is one. Answers whether the application runs in another process now. */
async function handOver(userData: string) {
  const version = installation && versionIn(installation.nextFile);
  if (!installation || !version) return false;
  const { isNewer } = await import("./updates/release.ts");
  if (!isNewer(version, appVersion)) return false;
  const { takeInstance } = await import("#desktop/os/instance.ts");
  const { migrationsFolder } = await import("./host/store-handle.ts");
  const { tryNextVersion } = await import("./updates/trial.ts");
  // A second click meanwhile must not begin a second trial.
  const alone = await takeInstance(join(userData, "cache", "trial"), () => {});
  if (!alone) return true;
  return tryNextVersion({
    installation,
    version,
    storeDir: AppPaths(userData).storeDir,
    migrationsDir: migrationsFolder(resourcesPath),
    lock: () => takeInstance(userData, () => {}),
  }).finally(alone.release);
}

/** Answers undefined when the application runs already; its window was brought to the front then. */
export async function start({ userData, headless, backend }: StartOptions) {
  // Other users of a shared computer have no business with a teacher's tests.
  mkdirSync(userData, { recursive: true, mode: 0o700 });
  enableCompileCache(join(userData, "cache", "code"));
  if (await handOver(userData)) return undefined;
  const { takeAccount } = await import("./app/account.ts");
  const account = takeAccount(process.env);
  const { takeInstance } = await import("#desktop/os/instance.ts");
  let onSecondStart = () => {};
  const instance = await takeInstance(userData, () => onSecondStart());
  if (!instance) return undefined;

  let browser: Browser | undefined;
  try {
    const { BrowserChoice } = await import("#desktop/browser-choice.ts");
    const { startBrowser } = await import("#desktop/browser.ts");
    const { discardProfile, emptyDiscardedProfile } = await import("#desktop/discarded-profile.ts");
    const [profile, hiddenProfile] = [join(userData, "browser"), join(userData, "hidden-browser")];
    const discardWindowData = () => [profile, hiddenProfile].forEach(discardProfile);
    // A sign-out that was cut off is finished by this start, and may not have come as far as the browsers.
    if (existsSync(AppPaths(userData).signOutMarker)) discardWindowData();
    const choice = BrowserChoice(profile, process.env.LESSORA_BROWSER);
    const program = () => ({ executable: choice.executable(), language: "vi" });
    const app = "data:text/html,<title>Lessora</title>";
    const startVisible = async () => (browser = await startBrowser({ ...program(), profile, headless, app }));
    let visible = await startVisible();
    // The hidden browser may never be needed, and so never come to that by itself.
    emptyDiscardedProfile(hiddenProfile);

    const { startApp } = await import("./start-app.ts");
    const { builtPage } = await import("./host/built-pages.ts");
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
    const { killGroupAfterUs } = await import("#desktop/watchdog.ts");

    let window: LastingWindow;
    async function openInAnyBrowser(options: WindowOptions) {
      try {
        window = await openLastingWindow(visible, startVisible, options);
      } catch (error) {
        choice.giveWay(error);
        visible = await startVisible();
        return openInAnyBrowser(options);
      }
      choice.keep();
      return window;
    }
    // Made with the first of them: by then it is known which browser serves.
    let hidden: ReturnType<typeof HiddenWindows> | undefined;
    const running = await startApp(
      {
        encryption: OsEncryption(
          isPackaged ? { service: "Lessora", account: "secrets" } : { keyFile: join(userData, "key") },
        ),
        openWindow: (options) =>
          openInAnyBrowser({ ...options, page: PAGE, schemes: ["lx-deck"], preload: bridge, development: !isPackaged }),
        openHiddenWindow(size) {
          hidden ??= HiddenWindows({ ...program(), profile: hiddenProfile });
          return hidden.open(size);
        },
        discardWindowData,
        async renewWindows() {
          await hidden?.close();
          emptyDiscardedProfile(hiddenProfile);
          await window.renew();
        },
        files: serveFolder(builtPage("renderer"), [["content-security-policy", interfacePolicy]]),
        copyText: (text) => copyText(window.page, text),
        showOpenDialog,
        showSaveDialog,
        showInFolder,
        killGroupAfterUs,
        // The launcher knows which version is the current one by then.
        relaunchOnExit: () => relaunchOnExit(installation?.launcher),
      },
      { userData, account, backend },
    );
    onSecondStart = running.onSecondStart;
    if (installation && isOnTrial()) {
      const { passTrial } = await import("./updates/trial.ts");
      if (await running.interfaceRuns) passTrial(installation, AppPaths(userData).storeDir, appVersion);
    }
    const ended = running.ended.then(() => hidden?.close()).then(instance.release);
    const quit = () => {
      running.quit();
      return ended;
    };
    return {
      /** The one that shows the window now. */
      get browser() {
        return browser!;
      },
      ended,
      quit,
    };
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
  const told = new Promise((resolve) => {
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, resolve);
  });
  try {
    const starting = Promise.race([start(options), fault.promise]);
    // A signal that comes during the start is obeyed once that is done, or without it: the store is whole at any moment.
    const cutOff = told.then(() => sleep(LET_START_MS));
    const app = await Promise.race([starting, cutOff]);
    if (app) {
      told.then(app.quit);
      await app.ended;
    }
  } catch (error) {
    if (isOnTrial()) process.exit(1);
    told.then(() => process.exit(1));
    const { START_FAILURE_TITLE, startupFailureText } = await import("./start-failure.ts");
    const { showErrorBox } = await import("#desktop/os/error-box.ts");
    await showErrorBox(START_FAILURE_TITLE, startupFailureText(error));
    process.exit(1);
  }
  process.exit(0);
}

if (import.meta.main) await main({ userData: userDataFolder() });
