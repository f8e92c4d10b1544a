/** Starts the application: its window, and what answers the window's questions. */
import { mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { bridge } from "#bridge/bridge.ts";
import { blankPage, openWindow } from "#desktop/app-window.ts";
import { startBrowser } from "#desktop/browser.ts";
import { serveFolder } from "#desktop/files.ts";
import { findBrowser } from "#desktop/find-browser.ts";

const PAGE = "https://app.lessora.invalid/index.html";

export async function start(options: { userData: string; headless?: boolean }) {
  mkdirSync(options.userData, { recursive: true });
  const browser = await startBrowser({
    executable: findBrowser(),
    profile: join(options.userData, "browser"),
    headless: options.headless,
    language: "vi",
    app: blankPage("Lessora"),
  });
  const window = await openWindow(browser, {
    page: PAGE,
    serve: serveFolder(join(import.meta.dirname, "../dist/renderer")),
    preload: bridge,
    answer: () => ({ ok: true, data: {} }),
  });
  return { browser, window };
}

if (import.meta.main) {
  const { browser } = await start({ userData: join(homedir(), ".config/lessora") });
  await browser.ended;
}
