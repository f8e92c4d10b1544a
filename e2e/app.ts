/**
 * Opens the whole application, headless, on a user-data folder of its own, and hands back its page to click and read in.
 * A folder that is given stays when the application closes, for another start on it.
 *
 *     const app = await openApp();
 *     await app.page.locator("text/Dự án").click();
 *     await app.close();
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import puppeteer, { type Page } from "puppeteer-core";
import { start } from "#main/entry.ts";

export async function openApp(given?: { userData: string }) {
  const userData = given?.userData ?? (await mkdtemp(join(tmpdir(), "lessora-e2e-")));
  const running = await start({ userData, headless: true });
  if (!running) throw new Error("The application runs already.");
  const { browser } = running;
  // The application's own pipe carries this second client: no port is opened for it.
  const transport: { onmessage?: (message: string) => void; send(message: string): void; close(): void } = {
    send: (message) => guest.send(message),
    close: () => guest.close(),
  };
  const guest = await browser.guest((message) => transport.onmessage?.(message));
  const driver = await puppeteer.connect({ transport, defaultViewport: null });
  const page: Page = (await driver.pages())[0]!;
  return {
    page,
    userData,
    running,
    async close() {
      await driver.disconnect();
      await running.quit();
      if (!given) await rm(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
    },
  };
}
