/** The interface in the real window, with the real main process. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Bridge } from "#renderer/shell/bridge.ts";
import { openApp } from "../../e2e/app.ts";
import { buildPages } from "../prepare.ts";
import { bundle } from "./bundle.ts";
import type { Row } from "./row.ts";

/**
 * The setup creates this many projects, and the row's name quotes the number.
 */
const PROJECTS = 300;
const NAMES = ["Toán 10A1 – Tổ Tự nhiên", "Ngữ văn 11: Chí Phèo và truyện ngắn hiện thực", "Tin học 7"];

/** What this page's scripts find on its window. */
declare const lessora: Bridge;
/**
 * This declares types only. The value exists in the page once openWithProjects has evaluated the
 * bundle there, so only the row with that setup may use it.
 */
declare const cards: typeof import("./draw-cards.tsx");

/**
 * Set by open and closed by the teardown, or by the size row itself. Only one application is held
 * at a time.
 */
let app: Awaited<ReturnType<typeof openApp>>;

async function open() {
  buildPages();
  app = await openApp();
}
const close = () => app.close();

/**
 * The callback runs inside the page and sees nothing of this module, so the count and the names go
 * in as arguments. Names repeat in turn and the number keeps them apart: project 4 gets names[1]
 * and "(4)".
 */
async function openWithProjects() {
  await open();
  const script = await bundle("draw-cards.tsx", "cards");
  await app.page.evaluate(script);
  await app.page.evaluate(
    async (count, names) => {
      for (let made = 0; made < count; made += 1) {
        await lessora.invoke("createProject", { level: "k12", name: `${names[made % names.length]} (${made})` });
      }
    },
    PROJECTS,
    NAMES,
  );
}

/** Both begin on the home screen and end when the cards are on the screen. */
const goHome = () =>
  app.page.evaluate(async () => {
    location.hash = "#/home";
    // The page handles a change of the hash later, not at once. The pause keeps that work out of
    // the time that the caller measures next.
    await new Promise((resolve) => setTimeout(resolve, 100));
  });

export const interfaceRows: Row[] = [
  {
    name: `from a click on "Dự án" to the drawn list of ${PROJECTS} projects, against React drawing the same cards from memory`,
    aim: 1.5,
    setup: openWithProjects,
    teardown: close,
    async ours(clock) {
      await goHome();
      clock.start();
      await app.page.evaluate(
        () =>
          new Promise<void>((resolve) => {
            // The observer is in place before the click, so a grid that is drawn at once is not
            // missed.
            const observer = new MutationObserver(() => {
              if (!document.querySelector(".lx-projects__grid")) return;
              observer.disconnect();
              // A frame callback runs before the frame is painted, and the timeout set in it runs
              // after. The baseline ends in the same way, so both count one painted frame.
              requestAnimationFrame(() => setTimeout(resolve));
            });
            observer.observe(document.body, { childList: true, subtree: true });
            const projects = [...document.querySelectorAll("button")].find((button) => button.textContent === "Dự án")!;
            projects.focus();
            projects.click();
          }),
      );
      clock.stop();
    },
    async baseline(clock) {
      await goHome();
      // The handle leaves the elements and the rows in the page. Fetching the list thus happens
      // before the clock starts, and drawing takes the rows from memory.
      const place = await app.page.evaluateHandle(async () => {
        const reply = (await lessora.invoke("listProjects", {})) as { data: { rows: never[] } };
        const main = document.querySelector<HTMLElement>(".lx-shell__main")!;
        const element = document.createElement("main");
        // The same class gives the cards the same styles as in the application's own main element.
        element.className = main.className;
        return { element, main, rows: reply.data.rows };
      });
      clock.start();
      await app.page.evaluate(
        ({ element, main, rows }) =>
          new Promise<void>((resolve) => {
            main.hidden = true;
            main.after(element);
            cards.drawCards(element, rows);
            requestAnimationFrame(() => setTimeout(resolve));
          }),
        place,
      );
      clock.stop();
      // Undone after the clock has stopped. The application's main element must be visible again
      // for the next run of either side.
      await app.page.evaluate(({ element, main }) => {
        cards.removeCards();
        element.remove();
        main.hidden = false;
      }, place);
    },
  },
  {
    name: "what the interface loads before its first screen, compressed",
    aim: 300,
    // A size row has no setup or teardown, so it opens the application itself and closes it even
    // when reading a file fails.
    async size() {
      await open();
      try {
        const loaded = await app.page.evaluate(async () => {
          await document.fonts.ready;
          // The resource entries do not contain the page itself, so its own path is added by hand.
          return [
            location.pathname,
            ...performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname),
          ];
        });
        const files = loaded.map((path) => readFileSync(join(import.meta.dirname, "../../dist/renderer", path)));
        // Each file is compressed alone and the sizes are added: 250,000 bytes in all give 250, to
        // be held against the aim of 300.
        return files.reduce((bytes, file) => bytes + gzipSync(file).length, 0) / 1000;
      } finally {
        await close();
      }
    },
  },
];
