/**
 * Opens the whole application, headless, on a user-data folder of its own, and hands back its page to click and read in.
 * A folder that is given stays when the application closes, for another start on it. Its AI is a development backend of
 * its own, `app.backend`; with `account: false` the application has no key to it, and so no AI source. The teacher has
 * seen the welcome already, unless `welcome` is true.
 *
 *     const app = await openApp();
 *     await app.page.locator("text/Dự án").click();
 *     await app.close();
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import puppeteer, { type Page } from "puppeteer-core";
import { startDevBackend } from "#dev/backend/server.ts";
import { start } from "#main/entry.ts";
import { skipWelcome } from "./welcome.ts";

export async function openApp(given: { userData?: string; account?: boolean; welcome?: boolean } = {}) {
  const userData = given.userData ?? (await mkdtemp(join(tmpdir(), "lessora-e2e-")));
  if (!given.welcome) skipWelcome(userData);
  const backend = await startDevBackend();
  const account = given.account === false ? {} : backend.account;
  const running = await start({ userData, headless: true, backend: { url: backend.url, account } });
  if (!running) {
    await backend.close();
    throw new Error("The application runs already.");
  }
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
    backend,
    async close() {
      await driver.disconnect();
      await running.quit();
      await backend.close();
      if (!given.userData) await rm(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
    },
  };
}
