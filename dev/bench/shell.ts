/** The desktop shell against the same browser without it. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { findBrowser } from "#desktop/find-browser.ts";
import { HiddenWindows } from "#desktop/hidden-windows.ts";
import { Connection } from "#desktop/protocol.ts";
import { start } from "#main/entry.ts";
import { PrintServices } from "#main/windows/print-services.ts";
import { skipWelcome } from "../../e2e/welcome.ts";
import { buildPages } from "../prepare.ts";
import { clickFirstButton } from "./click.ts";
import type { Row } from "./row.ts";

/**
 * Each row makes its own folder in its setup and removes it in its teardown.
 */
let folder: string;
const makeFolder = async () => {
  folder = await mkdtemp(join(tmpdir(), "bench-shell-"));
};
/**
 * A browser may let go of its files shortly after it has ended, so the removal is tried again.
 */
const removeFolder = () => rm(folder, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 });

/** A browser with nothing but what it takes to drive it. */
function bareBrowser(...flags: string[]) {
  // Chromium refuses to start as root with its sandbox. Windows has no getuid, and the optional
  // call then gives undefined and no flag.
  const root = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  const all = [
    "--headless=new",
    "--remote-debugging-pipe",
    "--no-first-run",
    `--user-data-dir=${folder}/bare`,
    ...root,
    ...flags,
  ];
  // With the debugging pipe the browser reads commands from descriptor 3 and writes its answers to
  // descriptor 4. The connection therefore reads from stdio[4] and writes to stdio[3], and
  // swapping them would leave both sides waiting.
  const child: ChildProcess = spawn(findBrowser(), all, { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] });
  const connection = Connection(child.stdio[4] as Readable, child.stdio[3] as Writable);
  const close = async () => {
    // Sent without waiting for an answer. The exit is what counts, since the profile folder can be
    // removed or used again only after it.
    connection.browser.tell("Browser.close");
    await once(child, "exit");
  };
  return { ...connection, close };
}

/**
 * The setup calls this without a clock to warm up, and the runs pass theirs.
 */
async function startApplication(clock?: { start(): void; stop(): void }) {
  clock?.start();
  const script = join(import.meta.dirname, "start-and-click.ts");
  // As the start script does: what was compiled once is not compiled again.
  const env = { ...process.env, NODE_COMPILE_CACHE: join(folder, "code") };
  const child = spawn(process.execPath, [script, join(folder, "user")], { env, stdio: ["ignore", "pipe", "inherit"] });
  // The first output of the child stops the clock. Its end is awaited outside the measured time,
  // so that the next start does not meet a process that still uses the same user folder.
  await once(child.stdout, "data");
  clock?.stop();
  await once(child, "exit");
}

async function startBare(clock?: { start(): void; stop(): void }) {
  clock?.start();
  // The page is in the address itself, so neither a file nor a server adds to the time.
  const bare = bareBrowser("--app=data:text/html,<title>x</title><button>x</button>");
  await clickFirstButton(bare);
  clock?.stop();
  await bare.close();
}

const ROUND_TRIPS = 300;
let app: NonNullable<Awaited<ReturnType<typeof start>>>;
let session: Awaited<ReturnType<typeof attachedPage>>;

async function attachedPage({ browser, session }: Pick<Connection, "browser" | "session">, targetId: string) {
  // With flatten, the messages of the target travel over the same connection and are told apart by
  // the session's id. This serves both the application's browser and the bare one.
  return session((await browser.send("Target.attachToTarget", { targetId, flatten: true })).sessionId);
}

let windows: HiddenWindows;
let services: ReturnType<typeof PrintServices>;
let printer: ReturnType<typeof bareBrowser>;
/**
 * A function, because the folder is known only after a setup has run.
 */
const document = () => join(folder, "ten-pages.html");

export const shellRows: Row[] = [
  {
    name: "from process start to an interface that answers a click, against the browser itself opening one button",
    aim: 1.5,
    async setup() {
      buildPages();
      await makeFolder();
      skipWelcome(join(folder, "user"));
      // Starts each side once without a clock. The application's start also fills the code cache,
      // which lies in this row's new folder.
      await startApplication();
      await startBare();
    },
    ours: startApplication,
    baseline: startBare,
    teardown: removeFolder,
  },
  {
    name: `${ROUND_TRIPS} "ping" commands from the page and back, against bare round trips of the protocol`,
    aim: 2,
    async setup() {
      buildPages();
      await makeFolder();
      app = (await start({ userData: folder, headless: true }))!;
      const { targetInfos } = await app.browser.browser.send("Target.getTargets");
      // The list may hold targets of other types, so the first page is taken. Without one this
      // throws, and the row counts as failed.
      session = await attachedPage(app.browser, targetInfos.find(({ type }) => type === "page")!.targetId);
    },
    // The loop runs inside the page, so the protocol carries a single request, and awaitPromise
    // holds back its answer until the last ping has returned. The baseline sends its 300 requests
    // from here, one after another.
    ours: () =>
      session.send("Runtime.evaluate", {
        expression: `(async () => { for (let n = 0; n < ${ROUND_TRIPS}; n += 1) await lessora.invoke("ping", { text: "x" }); })()`,
        awaitPromise: true,
      }),
    async baseline() {
      for (let n = 0; n < ROUND_TRIPS; n += 1) await session.send("Runtime.evaluate", { expression: "1" });
    },
    async teardown() {
      // The application keeps its user data in the folder, so it quits before the folder is
      // removed.
      await app.quit();
      await removeFolder();
    },
  },
  {
    name: "a PDF of 10 pages, against the same browser printing it in a tab",
    aim: 1.3,
    async setup() {
      await makeFolder();
      // Each of the ten copies begins with a heading that forces a new page, and 28 short
      // paragraphs follow it.
      const page = `<h1>Đề kiểm tra</h1>${"<p>Câu hỏi: Chí Phèo là tác phẩm của nhà văn nào? Hãy nêu ý nghĩa nhan đề.</p>".repeat(28)}`;
      const style = "<style>@page { size: A4; margin: 20mm } h1 { break-before: page }</style>";
      await writeFile(document(), `<!doctype html><meta charset="utf-8">${style}${page.repeat(10)}`);
      windows = HiddenWindows({ executable: findBrowser(), profile: join(folder, "hidden") });
      services = PrintServices({ open: windows.open, textBoxScript: () => "[]" });
      printer = bareBrowser();
      // Prints once before the runs, so that what only a first print needs is not measured.
      await services.printToPdf(document());
    },
    async ours(clock) {
      await services.printToPdf(document());
      clock.stop();
      // The shell now prepares its next window, which must not slow down what is measured next.
      await sleep(300);
    },
    async baseline() {
      // Every run opens a tab of its own and closes it within the measured time.
      const { targetId } = await printer.browser.send("Target.createTarget", { url: "about:blank" });
      const page = await attachedPage(printer, targetId);
      await page.send("Page.enable");
      // Listens before it navigates, because a small local page could otherwise be loaded before
      // anyone waits for the event.
      const loaded = new Promise<void>((resolve) => page.on("Page.loadEventFired", () => resolve()));
      await page.send("Page.navigate", { url: pathToFileURL(document()).href });
      await loaded;
      // Takes the A4 size and the margins from the page's own style.
      const { data } = await page.send("Page.printToPDF", { preferCSSPageSize: true, printBackground: true });
      // The decoded bytes are dropped, but decoding belongs to the work of getting a PDF.
      Buffer.from(data, "base64");
      await printer.browser.send("Target.closeTarget", { targetId });
    },
    async teardown() {
      // Both browsers have their profiles in the folder, so both must be closed before it is
      // removed.
      await Promise.all([windows.close(), printer.close()]);
      await removeFolder();
    },
  },
];
