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
import { setTimeout as sleep } from "node:timers/promises";
import puppeteer from "puppeteer-core";
import type { Browser } from "#desktop/browser.ts";
import { startDevBackend } from "#dev/backend/server.ts";
import { start } from "#main/entry.ts";
import { skipWelcome } from "./welcome.ts";

/**
 * The page takes two presses in quick succession for one, and how quickly a script presses depends on the machine. So
 * its presses are dated a second apart. A double click says that it is one by its `count`.
 */
function Unhurried() {
  let ahead = 0;
  return (message: string) => {
    if (!/"method":"Input\.dispatch(Mouse|Key)Event"/.test(message)) return message;
    const call = JSON.parse(message);
    if (call.params.type === "mousePressed" || call.params.key === "Enter") ahead += 1;
    return JSON.stringify({ ...call, params: { ...call.params, timestamp: Date.now() / 1000 + ahead } });
  };
}

/** The application's own pipe carries this second client: no port is opened for it. */
async function drive(browser: Browser) {
  const dated = Unhurried();
  const transport: { onmessage?: (message: string) => void; send(message: string): void; close(): void } = {
    send: (message) => guest.send(dated(message)),
    close: () => guest.close(),
  };
  const guest = await browser.guest((message) => transport.onmessage?.(message));
  // In a narrow window a list that arrives moves what stands below it from under a press.
  const driver = await puppeteer.connect({ transport, defaultViewport: { width: 1280, height: 720 } });
  // A window whose page is still on its way is not yet among the driver's pages.
  const target = await driver.waitForTarget((target) => target.type() === "page");
  return { browser, driver, page: (await target.page())! };
}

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
  let driven = await drive(running.browser);
  return {
    page: driven.page,
    /** The page of the window that follows this one, as after a sign-out. */
    async nextPage() {
      while (running.browser === driven.browser) await sleep(50);
      await running.browser.ready;
      const targets = async () => (await running.browser.browser.send("Target.getTargets")).targetInfos;
      while (!(await targets()).some(({ url }) => url.startsWith("https:"))) await sleep(50);
      driven = await drive(running.browser);
      await driven.page.waitForSelector(".lx-rail");
      return driven.page;
    },
    userData,
    running,
    backend,
    async close() {
      await driven.driver.disconnect();
      await running.quit();
      await backend.close();
      if (!given.userData) await rm(userData, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
    },
  };
}
