/** Where the words of a document stand in its PDF. */
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test, vi } from "vitest";
import type { PrintBlock, PrintDocument } from "#core/artifact/print-document.ts";
import { range } from "#core/base/lists.ts";
import type { ChoiceQuestion, ExamQuestion } from "#core/exam/questions.ts";
import type { LessonModel } from "#core/teach/lesson-model.ts";
import { choice, essay } from "#core/testing/exam.ts";
import { lessonBody, teachSetup } from "#core/testing/teach.ts";
import { testFolder } from "#data/testing/store.ts";
import type { DocumentPageOptions } from "#main/export/html.ts";
import { printToPdfStable } from "#main/export/pdf.ts";
import { PrintAssets } from "#main/export/print-assets.ts";
import { examDocuments } from "#render/exam/print-set.ts";
import { fileDocument } from "#render/file/layout.ts";
import { lessonPlanDocument } from "#render/lesson-plan.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { paragraph, textToInlines } from "#render/nodes.ts";
import { examModel } from "#render/testing/exam.ts";
import { hiddenShell } from "./hidden-shell.ts";

vi.setConfig({ testTimeout: 120_000 });

const shell = hiddenShell();
const assets = PrintAssets({ isPackaged: false });
const tex = String.raw;

/** In points from the sheet's left edge. */
const RIGHT_MARGIN = { paper: 545, file: 553.5 };

/** The pieces of text in the order of writing, with their places and their size in points. */
async function print(blocks: PrintBlock[], options: Partial<DocumentPageOptions> = {}) {
  const document: PrintDocument = { kind: "lesson", code: null, footer: "Đề", blocks };
  const job = { css: assets.printCss(), watermark: NO_WATERMARK, title: "Đề", ...options };
  const pdf = await getDocument({
    data: new Uint8Array(await printToPdfStable({ shell, dir: testFolder() }, document, job)),
  }).promise;
  const pages = await Promise.all(range(pdf.numPages).map(async (at) => (await pdf.getPage(at + 1)).getTextContent()));
  await pdf.destroy();
  return pages.flatMap(({ items }, page) =>
    items.flatMap((item) => {
      if (!("str" in item) || !item.str.trim()) return [];
      const [across, up, , , left, y] = item.transform as [number, number, number, number, number, number];
      const size = Math.hypot(across, up);
      return {
        text: item.str.trim(),
        page,
        left,
        right: left + (item.width * across) / size,
        y,
        size,
        slanted: up > 0,
      };
    }),
  );
}
type Pieces = Awaited<ReturnType<typeof print>>;

const having = (pieces: Pieces, part: string) => pieces.filter(({ text }) => text.includes(part));
const pastMargin = (pieces: Pieces, margin: number) => pieces.filter(({ right }) => right > margin);
const text = (written: string) => paragraph([], ...textToInlines(written));

/** A question's stem, figure and options, without the paper around them. */
function questionBlocks(question: ExamQuestion, layout: 1 | 2 = 2) {
  const { blocks } = examDocuments(examModel([question], layout), { soMaDe: 1, xaoCau: false, xaoDapAn: false })
    .codes[0]!;
  const stem = blocks.findIndex((block) => block.t === "p" && block.cls.includes("question"));
  return blocks.slice(stem, blocks.findIndex(({ t }) => t === "options") + 1);
}

const allOptions = (option: string) => ({ phuongAn: Array(4).fill(option) as ChoiceQuestion["phuongAn"] });

test("no option reaches into the next one or past the margin", async () => {
  const options = [
    tex`$\ce{CH2Br-CHBr-CH2-CH3}$`,
    tex`$\{1;2;3;4;6;9;12;18;36\}$`,
    tex`$\ce{2KMnO4 + 16HCl -> 2KCl + 2MnCl2 + 5Cl2 + 8H2O}$`,
  ];
  const layouts = [1, 2] as const;
  const pieces = await print(
    options.flatMap((option) => layouts.flatMap((layout) => questionBlocks(choice("q1", allOptions(option)), layout))),
  );
  const labels = pieces.filter(({ text }) => /^[B-D]\.$/.test(text));
  const runInto = labels.filter((label) =>
    pieces.some(
      ({ page, y, left, right }) =>
        page === label.page &&
        Math.abs(y - label.y) < 6 &&
        left < label.right &&
        right > label.left - 2 &&
        left !== label.left,
    ),
  );
  expect([labels.length, runInto, pastMargin(pieces, RIGHT_MARGIN.paper)]).toEqual([18, [], []]);
});

test("a program keeps its indentation, in an option too", async () => {
  const program = (name: string) => `if ${name}:\n    inner_${name}\nouter_${name}`;
  const question = choice("q1", { deBai: `Cho\n${program("a")}`, phuongAn: [program("b"), "1", "2", "3"] });
  const pieces = await print(questionBlocks(question));
  for (const name of ["a", "b"]) {
    const [start, inner, outer] = [`if ${name}`, `inner_${name}`, `outer_${name}`].map(
      (part) => having(pieces, part)[0]!.left,
    );
    expect(inner! - outer!).toBeGreaterThan(10);
    expect(Math.abs(start! - outer!)).toBeLessThan(2);
  }
});

test("a long formula, a wide table and a long school name fit, and the page keeps its size", async () => {
  const sum = range(16)
    .map((n) => tex`\frac{1}{${n}\cdot ${n + 1}}`)
    .join(" + ");
  const dong = range(2).map(() => range(10).map((n) => `1.200.00${n}`));
  const school = "Dan toc noi tru Trung hoc co so va Trung hoc pho thong huyen Mu Cang Chai, tinh Yen Bai";
  const pieces = await print(
    [
      text(tex`Ta suy ra $$S = ${sum} = 4242$$ $$\sqrt{${sum}} = 4343$$`),
      ...questionBlocks(choice("q1", { hinh: { kieu: "bang", dong, moTa: "" } })),
    ],
    { watermark: { draft: false, school } },
  );
  expect(having(pieces, "Ta suy ra")[0]!.size).toBeCloseTo(12, 1);
  expect([having(pieces, "4242")[0]!.size, having(pieces, "4343")[0]!.size].map(Math.round)).toEqual([13, 13]);
  expect(having(pieces, "1.200.009")).toHaveLength(2);
  expect(pieces.find(({ slanted }) => slanted)).toMatchObject({ text: school });
  expect(pieces.filter(({ left, right }) => left < 50 || right > RIGHT_MARGIN.paper)).toEqual([]);
});

test("wherever a line ends, a formula keeps its full stop and a word its underlined end", async () => {
  const lines = range(40).map((n) =>
    text(tex`${"mm ".repeat(15)}${"i".repeat(n)} $x + y$. clean$\underline{\text{ed}}$`),
  );
  const pieces = await print(lines);
  expect(pieces.filter(({ text, left }) => left < 53 && /^(?:\.|ed)/.test(text))).toEqual([]);
  expect(pieces.filter(({ text, left }) => left < 53 && text.startsWith("y"))).not.toEqual([]);
});

test("wherever a line ends, a number keeps its groups together", async () => {
  const pieces = await print(range(30).map((n) => text(`${"mm ".repeat(15)}${"i".repeat(n)} 71 500 000 đồng`)));
  const lineStarts = pieces.filter(({ left }) => left < 53).map(({ text }) => text.slice(0, 2));
  expect(["71", "50", "00"].map((group) => lineStarts.includes(group))).toEqual([true, false, false]);
});

test("wherever a page ends, a question stays with its table and its options", async () => {
  const dong = range(4).map(() => ["x", "y"]);
  const question = questionBlocks(
    choice("q1", { deBai: "Stem", hinh: { kieu: "bang", dong, moTa: "" }, ...allOptions("last") }),
  );
  const pieces = await print(
    range(10).flatMap((n): PrintBlock[] => [...range(28 + n).map(() => text("dòng")), ...question, { t: "break" }]),
  );
  const stemPages = having(pieces, "Stem").map(({ page }) => page);
  expect(having(pieces, "last").map(({ page }) => page)).toEqual(stemPages.flatMap((page) => Array(4).fill(page)));
});

const DRAWING = { kieu: "svg", svg: '<svg viewBox="0 0 48 24"><rect width="9" height="9"/></svg>', moTa: "" } as const;

test.each([
  [1, choice("q1", allOptions("last"))],
  [2, choice("q1", allOptions("last"))],
  [2, essay("q1", { deBai: "a)\nb)\nc)\nd)\nlast" })],
  [2, essay("q1", { deBai: `${"a\n".repeat(60)}last` })],
  [2, essay("q1", { deBai: `${"a\n".repeat(8)}last`, hinh: DRAWING })],
  [1, choice("q1", { deBai: "a\n".repeat(8), hinh: DRAWING, ...allOptions("last") })],
] as const)("wherever a page ends, a paper's closing lines are not alone (%#)", async (layout, question) => {
  const { blocks } = examDocuments(examModel([question], layout), { soMaDe: 1, xaoCau: false, xaoDapAn: false })
    .codes[0]!;
  const ending = blocks.slice(blocks.findIndex((block) => block.t === "p" && block.cls.includes("section")));
  const pieces = await print(
    range(16).flatMap((n): PrintBlock[] => [...range(24 + n).map(() => text("dòng")), ...ending, { t: "break" }]),
  );
  const pagesOf = (part: string) => [...new Set(having(pieces, part).map(({ page }) => page))];
  expect(pagesOf("coi thi")).toEqual(pagesOf("last"));
});

test("wherever a page ends, a page break leaves none empty", async () => {
  const lines = range(8).flatMap((n): PrintBlock[] => [...range(28 + n).map(() => text("dòng")), { t: "break" }]);
  const pieces = await print(lines, { file: true });
  expect(new Set(having(pieces, "dòng").map(({ page }) => page)).size).toBe(pieces.at(-1)!.page + 1);
});

test("wherever a page ends, a plan's signatures have its last step above them", async () => {
  const plan = lessonPlanDocument({ setup: teachSetup(), body: lessonBody() } as LessonModel);
  const ending = plan.blocks.slice(-3);
  const pieces = await print(
    range(12).flatMap((n): PrintBlock[] => [...range(20 + n).map(() => text("dòng")), ...ending, { t: "break" }]),
  );
  const pagesOf = (part: string) => having(pieces, part).map(({ page }) => page);
  expect(pagesOf("MÔN")).toHaveLength(12);
  expect(pagesOf("MÔN")).toEqual(pagesOf("4:"));
});

test("the stroke of 'is not divisible' crosses its dots, not the number after them", async () => {
  const pieces = await print([text(tex`$16 \not\vdots 3$`)]);
  const [dots, stroke, three] = ["⋮", "╱", "3"].map((sign) => having(pieces, sign)[0]!);
  expect((stroke!.left + stroke!.right) / 2).toBeLessThan(dots!.right);
  expect(stroke!.right).toBeLessThan(three!.left);
});

test("in a file the date and the amounts are whole", async () => {
  const { blocks } = fileDocument(
    "Tệp",
    `@Cơ quan: Sở Giáo dục và Đào tạo Thành phố Hồ Chí Minh
@Ngày: Thành phố Hồ Chí Minh, ngày 26 tháng 12 năm 2026
|STT|Nội dung của khoản chi|Đơn vị|Số lượng|Đơn giá|Thành tiền|Ghi chú|
|-|-|-|-|-|-|-|
|1|Thuê xe đưa đón học sinh đi tham quan bảo tàng|xe|2|500.000|11.000.000|Trả sau khi có hoá đơn của nhà xe|`,
  );
  const pieces = await print(blocks, { file: true });
  expect(["2026", "500.000", "11.000.000"].map((whole) => having(pieces, whole).length)).toEqual([1, 1, 1]);
  expect(pastMargin(pieces, RIGHT_MARGIN.file)).toEqual([]);
});
