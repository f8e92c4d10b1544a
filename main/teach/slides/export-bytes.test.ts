import { PDFDocument } from "@cantoo/pdf-lib";
import { unzipSync } from "fflate";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { Slide } from "#core/teach/slide.ts";
import { testFolder } from "#data/testing/store.ts";
import { sampleDeck } from "#dev/backend/answers/deck/sample.ts";
import { hiddenShell } from "#e2e/hidden-shell.ts";
import { packageParts } from "../../testing/office-package.ts";
import { deckAssets, testSlides } from "../../testing/slides.ts";
import { deckExportBytes } from "./export-bytes.ts";

const shell = hiddenShell();

const exported = (format: "pdf" | "pptx", slides: Partial<Slide>[], using = shell) =>
  deckExportBytes({ shell: using, assets: deckAssets, cacheDir: testFolder(), templateOf: () => null }).bytes(
    { ...sampleDeck(), slides: testSlides(...slides) },
    format,
    { draft: false },
  );

test("a PDF has a page for each slide and one for each quiz's answers, or the export fails", async () => {
  const quiz = { html: "<div data-lx-cau><canvas></canvas><p data-lx-giai>x</p></div>" };
  const pdf = await PDFDocument.load(await exported("pdf", [{}, quiz, { js: "throw 1" }]));
  expect([pdf.getPageCount(), pdf.getPage(0).getSize()]).toMatchObject([4, { width: 1200 }]);
  await expect(exported("pdf", [])).rejects.toThrow("EXPORT_FAILED");
  const miscounting = { ...shell, printToPdf: async () => ({ pdf: await pdf.save(), pages: 3 }) };
  await expect(exported("pdf", [{}], miscounting)).rejects.toThrow("EXPORT_FAILED");
});

test("texts become boxes and leave the picture; formulas stay in it", async () => {
  const texts = `<p class="lx-nhan">mục tiêu</p><p data-buoc="1"> 5 cm<sup>2</sup> <b>đậm</b><br> hai <br></p><p hidden>ẩn</p>
    <div style="opacity:0"><p>đáp án</p></div>
    <button class="lx-nut" style="background:none;color:color-mix(in srgb, red 50%, blue)">Chạy</button>`;
  const bytes = await exported("pptx", [{ html: texts }, { html: String.raw`<p>có \(x^2\)</p>` }]);
  const parts = packageParts(bytes);
  const runsOf = (n: number) =>
    [...parts[`ppt/slides/slide${n}.xml`]!.matchAll(/<a:t>(.*?)</g)].map(([, text]) => text);
  expect([runsOf(1), runsOf(2)]).toEqual([["MỤC TIÊU", "5 cm", "2", " ", "đậm", "hai ", "Chạy"], []]);
  const [, label, paragraph, button] = parts["ppt/slides/slide1.xml"]!.split("<p:sp>");
  // The kit's margins of 96 and 80 px, on a slide 0.8 times as large.
  expect(label).toContain('<a:off x="731520" y="609600"/>');
  expect(paragraph).toContain('sz="1560" baseline="30000"');
  expect(button).toMatch(/marL="0" algn="ctr".*val="800080"/);
  // A centred text stays on its button, however much room there is beside it.
  expect(Number(/<a:ext cx="(\d+)"/.exec(button!)![1]) / 9525).toBeLessThan(128);

  const isBlank = async (n: number) =>
    (await sharp(unzipSync(bytes)[`ppt/media/image${n}.png`]).stats()).channels.every(({ min, max }) => min === max);
  expect([await isBlank(1), await isBlank(2)]).toEqual([true, false]);
});
