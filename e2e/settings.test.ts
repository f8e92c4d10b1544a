import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { Session } from "#core/app/session.ts";
import { openApp } from "./app.ts";

test("A photo from a phone becomes the teacher's picture, and signing out takes it away", async () => {
  const { page, userData, close } = await openApp();
  const profile = async () => {
    const { data } = (await page.evaluate("lessora.invoke('getSession', {})")) as { data: Session };
    return data.profile!;
  };
  try {
    // Upright it is 400 by 300, red above and white below; the camera lay on its side.
    const red = { create: { width: 400, height: 150, channels: 3, background: "red" } } as const;
    const upright = sharp(red).extend({ bottom: 150, background: "white" });
    const stored = sharp(await upright.png().toBuffer()).rotate(90);
    const photo = join(userData, "photo.jpg");
    await writeFile(photo, await stored.withMetadata({ orientation: 8 }).jpeg().toBuffer());

    await page.locator("button[aria-label='Cài đặt']").click();
    await page.locator("nav ::-p-text(Tài khoản)").click();
    const input = await page.waitForSelector("input[type=file]");
    await input!.uploadFile(photo);
    await page.locator("button:not([aria-disabled]) ::-p-text(Lưu hồ sơ)").click();
    await page.waitForSelector(".lx-rail .lx-avatar-img");
    const picture = sharp(Buffer.from((await profile()).avatar!.split(",")[1]!, "base64"));
    const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
    const green = (x: number, y: number) => data[(y * info.width + x) * info.channels + 1]!;
    expect([info.width, info.height]).toEqual([192, 192]);
    expect([green(4, 4) < 40, green(187, 4) < 40, green(4, 187) > 215, green(187, 187) > 215]).not.toContain(false);

    await page.locator("input[autocomplete=off]").fill("XOÁ KHO");
    await page.locator("button:not([aria-disabled]) ::-p-text(Đăng xuất và xoá)").click();
    await page.waitForSelector(".lx-rail .lx-avatar-img", { hidden: true });
    expect(await profile()).toEqual({ name: null, honorific: null, avatar: null });
  } finally {
    await close();
  }
});
