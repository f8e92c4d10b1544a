/** The shell's services over a real hidden browser, for tests of what checks, prints and photographs. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll } from "vitest";
import { findBrowser } from "#desktop/find-browser.ts";
import { HiddenWindows } from "#desktop/hidden-windows.ts";
import { textBoxScript } from "#main/teach/slides/page-scripts.ts";
import { openDeckCheckWindow } from "#main/windows/deck-check-window.ts";
import { PrintServices } from "#main/windows/print-services.ts";

/** For the top of a test file: the browser starts with its first window and ends with the file's last test. */
export function hiddenShell() {
  const profile = mkdtempSync(join(tmpdir(), "lessora-hidden-"));
  const { open, close } = HiddenWindows({ executable: findBrowser(), profile });
  afterAll(async () => {
    await close();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  });
  return { ...PrintServices({ open, textBoxScript }), openDeckCheckWindow: openDeckCheckWindow(open) };
}
