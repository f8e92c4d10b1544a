/*
 * Puts pictures of a printed page through the app's document reading, with real hidden browser
 * windows but without the app's own interface. One page of known lines is made into a turned
 * photograph and a PDF scan; both are imported, waited for and checked for a sentence they share.
 * A last PDF checks the size at which a page is drawn.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import sharp from "sharp";
import { expect, onTestFinished, test, vi } from "vitest";
import { insertProject } from "#data/projects/records.ts";
import { testFolder } from "#data/testing/store.ts";
import { findBrowser } from "#desktop/find-browser.ts";
import { HiddenWindows } from "#desktop/hidden-windows.ts";
import { composeDocuments } from "#main/documents/compose.ts";
import { CHECK_PAGE } from "#main/documents/ocr/check-page.ts";
import { composeRetrieval } from "#main/documents/retrieval/compose.ts";
import { auditActor } from "#main/host/app-core.ts";
import { dispatchCommand, mergeHandlerTables } from "#main/host/command-host.ts";
import type { ShellServices } from "#main/host/shell-services.ts";
import { testCore } from "#main/testing/core.ts";
import { openPageWindow } from "#main/windows/page-window.ts";
import { printedPage } from "#worker/testing/printed-page.ts";

const LINES = [
  "Nhà trường thông báo tới các thầy cô giáo",
  "kế hoạch kiểm tra giữa học kỳ của năm học.",
  "Các tổ chuyên môn gửi đề kiểm tra và đáp án",
  "về văn phòng trước ngày hai mươi tháng mười.",
  "Học sinh có mặt tại phòng thi lúc bảy giờ sáng",
  "và mang theo thẻ học sinh cùng đồ dùng học tập.",
  "Giáo viên chủ nhiệm nhắc nhở lớp của mình.",
];

test("a scan and a crooked photograph taken sideways are drawn, recognised and read", {
  timeout: 180_000,
}, async () => {
  const folder = testFolder();
  const windows = HiddenWindows({ executable: findBrowser(), profile: join(folder, "browser") });
  // The hidden window loads the built page, so dist has to be there and up to date before this
  // runs.
  const page = join(import.meta.dirname, "../dist/pages/index.html");
  const core = testCore({ shell: { openPageWindow: openPageWindow(windows.open, page) } as ShellServices });
  const { documents, commands, stop } = composeDocuments({ core, retrieval: composeRetrieval({ core }) });
  // Reading still uses the windows, so it is stopped before they are closed.
  onTestFinished(() => stop().then(windows.close));
  const { id: projectId } = insertProject(core.store.db(), { level: "k12", name: "Tổ Toán" }, auditActor(core, "k12"));

  const { width, height, data } = await printedPage(LINES);
  const print = await sharp(data, { raw: { width, height, channels: 1 } })
    .png()
    .toBuffer();
  // The page is turned 86 degrees to the left, and white fills the corners that this opens.
  const crooked = await sharp(print).rotate(-86, { background: "white" }).jpeg().toBuffer();
  const scan = await PDFDocument.create();
  const size = { width: width / 2, height: height / 2 };
  scan.addPage([size.width, 800]).drawImage(await scan.embedPng(print), { y: 300, ...size });

  async function add(name: string, bytes: Uint8Array) {
    writeFileSync(join(folder, name), bytes);
    return (await documents.importFile(projectId, join(folder, name))).documentId;
  }
  // Orientation 6 tells a reader to turn the picture 90 degrees to the right. After the 86 to the
  // left, the page is still 4 degrees off, which recognition has to cope with.
  const photo = await add("ảnh.jpg", await sharp(crooked).withMetadata({ orientation: 6 }).toBuffer());
  const scanned = await add("thông báo.pdf", await scan.save());
  for (const id of [photo, scanned]) {
    // Importing returns before the pages are read, so each document is polled, for up to 80
    // seconds, within the test's 180.
    await vi.waitFor(
      () => expect(documents.view(id).document).toMatchObject({ pagesRead: 1, pagesPrepared: 1 }),
      80_000,
    );
    const { blocks } = documents.view(id);
    expect(blocks.map(({ text }) => text).join(" ")).toContain("Các tổ chuyên môn gửi đề kiểm tra");
    // The source shows that the words were recognised from the picture, and their boxes are marked
    // as approximate.
    expect(blocks[0]).toMatchObject({ source: "ocr", bboxQuality: "approx" });
  }

  const documentId = await add("vạch.pdf", await CHECK_PAGE.bytes());
  expect(await dispatchCommand(mergeHandlerTables(commands), "getPageImage", { documentId, pageNo: 1 })).toMatchObject({
    data: { image: { width: 1600, height: 800 } },
  });
});
