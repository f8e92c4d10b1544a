/*
 * Starts the whole application, clicks its name in the page and sends one `ping` over the bridge,
 * whose reply must return the accented text unchanged.
 */
import { expect, test } from "vitest";
import { openApp } from "./app.ts";

test("the interface opens and its commands are answered", async () => {
  const app = await openApp();
  try {
    await app.page.locator("text/Lessora").click();
    expect(await app.page.title()).toBe("Lessora");
    expect(await app.page.evaluate("lessora.invoke('ping', { text: 'Chào' })")).toEqual({
      ok: true,
      data: { echo: "Chào" },
    });
  } finally {
    await app.close();
  }
});
