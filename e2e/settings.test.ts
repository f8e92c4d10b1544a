/*
 * Checks what the account settings keep of a teacher and what a sign-out removes. The first test
 * follows a photo from upload to stored picture and then signs out. The other two share a folder
 * in which an earlier run of the app left a known word, and search its files for that word after a
 * sign-out, whether carried out in the app or only begun. The word must be found before the
 * sign-out, or finding none afterwards would prove nothing.
 */
import { readdirSync, readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { Session } from "#core/app/session.ts";
import { testFolder } from "#data/testing/store.ts";
import { AppPaths } from "#main/host/app-paths.ts";
import { writeSignOutMarker } from "#main/host/wipe.ts";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";

test("A photo from a phone becomes the teacher's picture, and signing out takes it away", async () => {
  const { page, nextPage, userData, close } = await openApp();
  const profile = async (shown = page) => {
    const { data } = (await shown.evaluate("lessora.invoke('getSession', {})")) as { data: Session };
    return data.profile!;
  };
  try {
    // Upright it is 400 by 300, red above and white below; the camera lay on its side.
    const red = { create: { width: 400, height: 150, channels: 3, background: "red" } } as const;
    const upright = sharp(red).extend({ bottom: 150, background: "white" });
    // The upright picture is first written out, because sharp turns before it extends within one
    // pipeline, whatever the order of the calls. Stored, it is 300 by 400; orientation 8 below
    // tells a reader to turn it back.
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
    // Green tells the two colours apart: near 0 in red, near 255 in white. With three channels,
    // the point (187, 4) is at (4 × 192 + 187) × 3 + 1 = 2866.
    const green = (x: number, y: number) => data[(y * info.width + x) * info.channels + 1]!;
    expect([info.width, info.height]).toEqual([192, 192]);
    // The corners must be red above and white below. Had the orientation been ignored, the red
    // would stand at the right. The limits leave room for what JPEG changes.
    expect([green(4, 4) < 40, green(187, 4) < 40, green(4, 187) > 215, green(187, 187) > 215]).not.toContain(false);

    await page.locator("input[autocomplete=off]").fill("XOÁ KHO");
    await page.locator("button:not([aria-disabled]) ::-p-text(Đăng xuất và xoá)").click();
    // Signing out replaces the page, so the profile is asked of the new one.
    expect(await profile(await nextPage())).toEqual({ name: null, honorific: null, avatar: null });
  } finally {
    await close();
  }
});

function filesHolding(folder: string, word: string) {
  const holds = (path: string) => {
    try {
      const bytes = readFileSync(path);
      // The same word has different bytes in UTF-8 and in UTF-16, and a browser may store text
      // either way.
      return bytes.includes(word) || bytes.includes(word, 0, "utf16le");
    } catch {
      return false; // A folder, or a file that the running browser has just removed.
    }
  };
  return readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => holds(join(folder, name)));
}

/**
 * Must occur nowhere else in the folder, or a search would find it without her having typed it.
 */
const word = "Qwzxkv";

async function folderWithTypedWord() {
  const userData = testFolder();
  const earlier = await openApp({ userData });
  await command(earlier.page, "saveOnboarding", { profiles: ["course"] });
  await earlier.page.locator(".lx-as-box textarea").fill(word);
  await earlier.page.evaluate((word) => localStorage.setItem("lessora.unsaved.plan", word), word);
  await earlier.close();
  expect(filesHolding(userData, word)).not.toEqual([]);
  return userData;
}

test("A sign-out that was killed at its first step leaves no word of hers after the next start", async () => {
  const userData = await folderWithTypedWord();
  // Only the marker is written, with no app running, as if the sign-out had ended right there. The
  // next start has to do the rest.
  writeSignOutMarker(AppPaths(userData));
  const app = await openApp({ userData, welcome: true });
  await app.close();
  expect(filesHolding(userData, word)).toEqual([]);
});

test("After a sign-out no word of hers is left on the computer, and the next teacher is welcomed as new", async () => {
  const userData = await folderWithTypedWord();
  const app = await openApp({ userData });
  try {
    await app.page.locator("button[aria-label='Cài đặt']").click();
    await app.page.locator("nav ::-p-text(Tài khoản)").click();
    await app.page.locator("input[autocomplete=off]").fill("XOÁ KHO");
    await app.page.locator("button:not([aria-disabled]) ::-p-text(Đăng xuất và xoá)").click();
    const page = await app.nextPage();
    await page.waitForSelector("::-p-text(Tạo dự án mẫu Toán 10 để xem trước)");
    const ticked = await page.$$eval("label:has(:checked)", (labels) => labels.map((label) => label.textContent));
    // The earlier teacher had chosen another profile, so these ticks cannot come from what she
    // saved.
    expect(ticked).toEqual(["Giáo viên phổ thông", "Tạo dự án mẫu Toán 10 để xem trước"]);
    expect(filesHolding(userData, word)).toEqual([]);
  } finally {
    await app.close();
  }
});
