/** The real window, for measuring the editors. */
import { openApp } from "../../e2e/app.ts";
import { buildPages } from "../prepare.ts";

export const KEYS = 20;

export function EditorWindow() {
  let app: Awaited<ReturnType<typeof openApp>>;

  /** Ends when something that the selector finds is on the screen. */
  const show = (hash: string, selector: string) =>
    app.page.evaluate(
      async (hash, selector) => {
        location.hash = hash;
        while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve));
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      },
      hash,
      selector,
    );

  return {
    async open() {
      buildPages();
      app = await openApp();
      await app.page.setViewport({ width: 1440, height: 900 });
      return app.page;
    },
    close: () => app.close(),
    page: () => app.page,
    show,
    leave: () => show("#/projects", ".lx-projects__grid"),
    /** Each key with the layout that it causes; the wait for the next frame would hide the difference. */
    typeKeys: () =>
      app.page.evaluate((keys) => {
        for (let typed = 0; typed < keys; typed += 1) {
          document.execCommand("insertText", false, "a");
          document.body.getBoundingClientRect();
        }
      }, KEYS),
  };
}
