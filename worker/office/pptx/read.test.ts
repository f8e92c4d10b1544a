import { expect, test } from "vitest";
import type { ReadOptions } from "../../read-page.ts";
import { pptxFile, relationshipsXml } from "../../testing/office-files.ts";
import { openOfficePackage } from "../package.ts";
import { readPptx } from "./read.ts";

/**
 * The shares expected below follow from a slide of 1000 by 1000 units: a side of 750 covers 0.75 ×
 * 0.75 = 0.5625.
 */
const place = (x: number, y: number, side: number) => `<a:off x="${x}" y="${y}"/><a:ext cx="${side}" cy="${side}"/>`;
const line = (text: string, properties = "") => `<a:p><a:pPr>${properties}</a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;
/**
 * Without `at` the shape has no place of its own, and its blocks get a null `bbox`.
 */
const shape = (lines: string, at = "", placeholder = "") =>
  `<p:sp><p:nvSpPr>${placeholder}</p:nvSpPr><p:spPr><a:xfrm>${at}</a:xfrm></p:spPr><p:txBody>${lines}</p:txBody></p:sp>`;
const frame = (content: string) => `<p:graphicFrame><a:graphic>${content}</a:graphic></p:graphicFrame>`;
const SLIDE_LINKS = "ppt/slides/_rels/slide1.xml.rels";

/**
 * The file always holds exactly one slide, so the first page exists.
 */
const read = async (slide: string, parts = {}, options?: ReadOptions) =>
  (await readPptx(await openOfficePackage(pptxFile([slide], parts)), options)).pages[0]!;

// The title stands lowest, at 900, and must still come first. The shape without a place sorts as
// if at 0, the equation lies at 110 and the grouped shape at 120. Of the alternate content only
// the choice may appear, not its fallback.
test("the title comes first, then the shapes by their place on the slide, then the notes", async () => {
  const equation = "<a:p><a14:m><m:oMathPara><m:oMath><m:r><m:t>x=1</m:t></m:r></m:oMath></m:oMathPara></a14:m></a:p>";
  const { blocks } = await read(
    `<p:grpSp><p:grpSpPr><a:xfrm>${place(100, 100, 200)}<a:chOff x="0" y="0"/><a:chExt cx="400" cy="400"/></a:xfrm></p:grpSpPr>
      ${shape(line("Trong nhóm"), place(40, 40, 100))}</p:grpSp>
    <mc:AlternateContent><mc:Choice>${shape(equation, place(0, 110, 9))}</mc:Choice><mc:Fallback>${shape(line("ảnh"))}</mc:Fallback></mc:AlternateContent>
    ${shape(line("Ý") + line("Lời", "<a:buNone/>"), "", "<p:ph/>")}
    ${shape(line("Bài 1"), place(0, 900, 50), '<p:ph type="title"/>')}`,
    {
      [SLIDE_LINKS]: relationshipsXml({ n: ["notesSlide", "../notes.xml"] }),
      "ppt/notes.xml": `<n>${shape(line("1"), "", '<p:ph type="sldNum"/>')}${shape(line("Hỏi cả lớp"), "", '<p:ph type="body"/>')}</n>`,
    },
  );
  // The group draws 400 units of its own in 200 of the slide, so it halves them: 100 + 40 / 2 =
  // 120 gives 0.12, and a side of 100 becomes 50, or 0.05. Arrays must match in length, so the
  // slide number "1" from the notes may not turn up.
  expect(blocks).toMatchObject([
    { type: "heading", text: "Bài 1", headingLevel: 1 },
    { type: "list_item", text: "Ý", bbox: null },
    { type: "paragraph", text: "Lời" },
    { text: "$x=1$" },
    { type: "paragraph", text: "Trong nhóm", bbox: { x: 0.12, y: 0.12, w: 0.05, h: 0.05 }, docxPath: null },
    { type: "paragraph", text: "Hỏi cả lớp", docxPath: "notes" },
  ]);
});

test("frames give tables, or stand-ins for what cannot be read", async () => {
  const cell = (text: string, attributes = "") => `<a:tc ${attributes}><a:txBody>${line(text)}</a:txBody></a:tc>`;
  // The second cell is covered by the span of "A" and must yield none of its own, which puts "B"
  // in column 2. The huge `rowSpan` has to shrink to the single row that exists.
  const table = `<a:tbl><a:tblPr firstRow="1"/><a:tr>${cell("A", 'gridSpan="2"')}${cell("", 'hMerge="1"')}${cell("B", 'rowSpan="99999999"')}</a:tr></a:tbl>`;
  const contents = [table, '<c:chart r:id="c"/>', '<dgm:relIds r:dm="d"/>', '<p:oleObj progId="Equation.3"/>', ""];
  const { blocks } = await read(contents.map(frame).join(""), {
    [SLIDE_LINKS]: relationshipsXml({ c: ["chart", "../chart.xml"] }),
    "ppt/chart.xml": `<c><c:title>${line("Kết quả")}</c:title></c>`,
  });
  expect(blocks).toMatchObject([
    {
      type: "table",
      cells: [
        { col: 0, colSpan: 2, header: true, text: "A" },
        { col: 2, rowSpan: 1, text: "B" },
      ],
    },
    ...["[Biểu đồ] Kết quả", "[Sơ đồ]", "[Công thức]", "[Đối tượng nhúng]"].map((text) => ({ text, unread: true })),
  ]);
});

// Only a large picture on a slide that is read can be dropped for having no text. A failed probe
// or a skipped slide leaves it counted, since lost text is worse than a needless count. The small
// one keeps its 500 × 500 share, 0.25, whatever the probe would say.
test.each<[string, number, ReadOptions, number]>([
  ["a photograph", 750, { pictureHoldsText: async () => false }, 0],
  ["a picture of text", 750, { pictureHoldsText: async () => true }, 0.5625],
  ["a picture whose probe fails", 750, { pictureHoldsText: () => Promise.reject(new Error()) }, 0.5625],
  ["a photograph on a skipped slide", 750, { pictureHoldsText: async () => false, skip: [1] }, 0.5625],
  ["a small photograph", 500, { pictureHoldsText: async () => false }, 0.25],
])("what %s covers", async (_, side, options, share) => {
  const picture = `<p:pic><a:blip r:embed="i"/><p:spPr><a:xfrm>${place(0, 0, side)}</a:xfrm></p:spPr></p:pic>`;
  // The target must end in a raster extension, or the picture would be counted without a probe.
  const parts = { [SLIDE_LINKS]: relationshipsXml({ i: ["image", "../1.png"] }), "ppt/1.png": "" };
  expect((await read(picture, parts, options)).imageRatio).toBe(share);
});
