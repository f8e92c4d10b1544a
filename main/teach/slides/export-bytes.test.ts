import { PDFDocument } from "@cantoo/pdf-lib";
import { unzipSync } from "fflate";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { Slide } from "#core/teach/slide.ts";
import { testFolder } from "#data/testing/store.ts";
import { sampleDeck } from "#dev/backend/answers/deck/sample.ts";
import { hiddenShell } from "#e2e/hidden-shell.ts";
import { packageParts, packageProblems } from "../../testing/office-package.ts";
import { deckAssets, testSlides } from "../../testing/slides.ts";
import { deckExportBytes } from "./export-bytes.ts";

const shell = hiddenShell();

const exported = (format: "pdf" | "pptx", slides: Partial<Slide>[], using = shell) =>
  deckExportBytes({ shell: using, assets: deckAssets, cacheDir: testFolder(), templateOf: () => null }).bytes(
    { ...sampleDeck(), slides: testSlides(...slides) },
    format,
    { draft: false },
  );

const isPictureBlank = async (bytes: Uint8Array, n: number) =>
  (await sharp(unzipSync(bytes)[`ppt/media/image${n}.png`]).stats()).channels.every(({ min, max }) => min === max);
const boxesOf = (bytes: Uint8Array) => packageParts(bytes)["ppt/slides/slide1.xml"]!.split("<p:sp>").slice(1);

test("a PDF has a page for each slide and one for each quiz's answers, or the export fails", async () => {
  const quiz = { html: "<div data-lx-cau><canvas></canvas><p data-lx-giai>x</p></div>" };
  const pdf = await PDFDocument.load(await exported("pdf", [{}, quiz, { js: "throw 1" }]));
  expect([pdf.getPageCount(), pdf.getPage(0).getSize()]).toMatchObject([4, { width: 1200 }]);
  expect(pdf.getTitle()).toMatch(/^Slide · /);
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

  expect([await isPictureBlank(bytes, 1), await isPictureBlank(bytes, 2)]).toEqual([true, false]);
});

test("the marks and lines of a text go into its box; overlines, bars and the markers of a list stay in the picture", async () => {
  const inBoxes = `<p>clean<u><b>ed</b></u></p>
    <div style="text-decoration:line-through red"><p style="user-select:none;-webkit-text-fill-color:red;text-shadow:0 2px red">goed</p></div>
    <p>walk<b style="background:linear-gradient(#0000 60%, #ff08 60%);border:2px solid red;padding:0 8px">s</b></p>`;
  const bar = '<h1>a<span style="display:block;height:9px;background:red"></span></h1>';
  const inPicture = ["<ol><li>a</li></ol>", '<p style="text-decoration:overline">abc</p>', bar];
  const bytes = await exported(
    "pptx",
    [inBoxes, ...inPicture].map((html) => ({ html })),
  );
  expect(await packageProblems(bytes, "pptx")).toEqual([]);
  expect(boxesOf(bytes)).toEqual([
    expect.stringMatching(/>clean<.* b="1" u="sng".*>ed</),
    expect.stringContaining('strike="sngStrike"'),
    expect.stringMatching(/>walk<.* u="sng".*<a:highlight><a:srgbClr val="FAFD76".*<a:uFill>.*"FF0000".*>s</),
  ]);
  expect(await Promise.all([1, 2, 3, 4].map((n) => isPictureBlank(bytes, n)))).toEqual([true, false, false, false]);
});

test("only running text wraps; titles, short lines and code keep the lines that they had", async () => {
  const html = `<p>một <b>hai</b><sup>2</sup><br>ba</p><pre>if a:\n  b</pre>
    <h1 style="width:400px">Phương <i>trình</i></h1><p style="width:90px">một <b>hai</b> ba bốn</p>`;
  const boxes = boxesOf(await exported("pptx", [{ html }])).map((box) => [
    /wrap="(\w+)"/.exec(box)![1],
    ...box
      .split("<a:p>")
      .slice(1)
      .map((line) => line.replace(/<.*?>/g, "")),
  ]);
  expect(boxes).toEqual([
    ["none", "một hai2", "ba"],
    ["none", "if a:", "  b"],
    ["none", "Phương", "trình"],
    ["square", "một hai ba bốn"],
  ]);
});

test("a badge, a chip or a gap keeps its place in a text", async () => {
  const html = `<p style="display:flex;gap:100px"><span>1</span><span>ý</span></p>
    <p>She <span style="display:inline-block;width:160px"></span> home.</p>
    <p><span style="display:block">Bước 1</span>Điền <u>&nbsp;&nbsp;</u></p>`;
  const boxes = boxesOf(await exported("pptx", [{ html }]));
  const texts = boxes.map((box) => box.replaceAll("</a:p>", "|").replace(/<.*?>/g, ""));
  expect(texts).toEqual(["1|", "ý|", "Bước 1|Điền \u00a0\u00a0|"]);
});

test("a narrow font is set smaller, for the one that stands in where a machine does not have it", async () => {
  const bytes = await exported("pptx", [{ html: '<p>a</p><p style="font-family:Oswald">a</p>' }]);
  expect(boxesOf(bytes).map((box) => /sz="(\d+)"/.exec(box)![1])).toEqual(["1560", "1248"]);
});

test("a text that a tag sets larger has that tag's line spacing", async () => {
  const html = '<p><span class="lx-co-2">/t/<br>/d/</span></p><p class="lx-co-2">/t/<br>/d/</p>';
  const [wrapped, plain] = boxesOf(await exported("pptx", [{ html }])).map((box) => /<a:lnSpc>.*?>/.exec(box)![0]);
  expect(wrapped).toBe(plain);
});
