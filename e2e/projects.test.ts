/*
 * Takes one project through its whole life in the running app: made from the empty list, found by
 * search, archived, restored and deleted. Buttons, menu items and the card are found by role or
 * accessible name, and each wait for a card or a text holds the next step back until the page has
 * caught up. The finally block closes the app even when a step fails.
 */
import { expect, test } from "vitest";
import { openApp } from "./app.ts";

test("a project is created, found without its marks, archived, restored and deleted", async () => {
  const app = await openApp();
  try {
    const { page } = app;
    const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
    const choose = async (item: string) => {
      await press("Thao tác khác với Toán 10A1 – Tổ Tự nhiên");
      await page.locator(`::-p-aria([name="${item}"][role="menuitem"])`).click();
    };
    const card = () => page.locator(`::-p-aria([name="Mở Toán 10A1 – Tổ Tự nhiên"])`).wait();
    const says = (text: string) => page.locator(`::-p-text(${text})`).wait();

    await press("Dự án");
    await says("Chưa có dự án nào trên máy này.");
    await press("Tạo dự án");
    await page.locator(`::-p-aria([name="Phổ thông"][role="radio"])`).click();
    await page.locator(`::-p-aria([name="Tên dự án"][role="textbox"])`).fill("Toán 10A1 – Tổ Tự nhiên");
    await page.keyboard.press("Enter");
    await page.locator("::-p-aria([name='Toán 10A1 – Tổ Tự nhiên'][role='heading'])").wait();

    await press("Dự án");
    const search = page.locator(`::-p-aria([name="Tìm dự án"])`);
    // Typed without marks, this still has to match "Tổ Tự nhiên" in the name.
    await search.fill("to tu nhien");
    await card();
    await search.fill("van");
    await says("0 dự án khớp · đã tìm 1 dự án");
    await search.fill("toan");

    await card();
    await choose("Lưu trữ");
    // The search is still "toan", yet nothing was searched: an archived project leaves the count
    // as well as the list.
    await says("0 dự án khớp · đã tìm 0 dự án");
    await press("Lưu trữ 1");
    await card();
    await choose("Bỏ lưu trữ");
    await press("Đang làm 1");
    await card();

    await choose("Xoá dự án");
    await says("Xoá vĩnh viễn Toán 10A1 – Tổ Tự nhiên trên máy này?");
    await press("Xoá");
    await says("Chưa có dự án nào trên máy này.");
    // The card and its menu button are gone by now, so the focus has to land on the search field.
    expect(await page.evaluate(() => document.activeElement?.getAttribute("aria-label"))).toBe("Tìm dự án");
  } finally {
    await app.close();
  }
});
