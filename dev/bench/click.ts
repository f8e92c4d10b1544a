import type { Browser } from "#desktop/browser.ts";

/** Settles when the page's first button exists and a click on it was heard and drawn. */
export async function clickFirstButton({ browser, session }: Pick<Browser, "browser" | "session">) {
  const { targetInfos } = await browser.send("Target.getTargets");
  const { targetId } = targetInfos.find(({ type }) => type === "page")!;
  const page = session((await browser.send("Target.attachToTarget", { targetId, flatten: true })).sessionId);
  const evaluate = async (expression: string) =>
    (await page.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true })).result.value;
  const findButton = () =>
    evaluate(`new Promise((resolve) => {
    const look = () => {
      const button = [...document.querySelectorAll("button")].find((one) => one.checkVisibility());
      if (!button) return requestAnimationFrame(look);
      const { x, y, width, height } = button.getBoundingClientRect();
      globalThis.heard = new Promise((heard) => addEventListener("click", () => requestAnimationFrame(() => setTimeout(heard)), true));
      resolve([x + width / 2, y + height / 2]);
    };
    look();
  })`);
  // The first page may still give way to the one that has the button.
  const [x, y] = await findButton().catch(findButton);
  for (const type of ["mousePressed", "mouseReleased"] as const) {
    page.tell("Input.dispatchMouseEvent", { type, x, y, button: "left", clickCount: 1 });
  }
  await evaluate("heard");
}
