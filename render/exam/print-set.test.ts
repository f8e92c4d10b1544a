import { expect, test } from "vitest";
import { type PrintBlock, type PrintClass, PrintDocument } from "#core/artifact/print-document.ts";
import { range, sum } from "#core/base/lists.ts";
import { examExportFileName, examShortTitle } from "#core/exam/titles.ts";
import { choice, essay, withEssays } from "#core/testing/exam.ts";
import { inlineText } from "../nodes.ts";
import { examModel, fullExam } from "../testing/exam.ts";
import { examExportChecks } from "./checks.ts";
import { optionColumns } from "./papers.ts";
import { documentsFor, examDocuments, examPartDocument, findExamDocument } from "./print-set.ts";

const shuffled = (soMaDe: number, on = true) => ({ soMaDe, xaoCau: on, xaoDapAn: on });
const choices = (count: number) => range(count).map((at) => choice(`q${at + 1}`));

const lines = ({ blocks }: PrintDocument, word: PrintClass) =>
  blocks.flatMap((block) => (block.t === "p" && block.cls.includes(word) ? [inlineText(block.c)] : []));
const tables = (blocks: PrintBlock[]) => blocks.filter((block) => block.t === "table");
const grids = ({ blocks }: PrintDocument, word: PrintClass) =>
  tables(blocks)
    .filter(({ cls }) => cls.includes(word))
    .map(({ rows }) => rows.map(({ cells }) => cells.map(({ c }) => inlineText(c))));

test.each([1, 2] as const)("layout %i keeps the contract, and every table fills its width", (layout) => {
  const { codes, teacher } = examDocuments(fullExam(layout), shuffled(15));
  for (const document of [codes[0]!, ...teacher]) {
    expect(PrintDocument.parse(document)).toEqual(document);
    for (const { widths, rows } of tables(document.blocks)) {
      expect(sum(widths)).toBe(100);
      expect(new Set(rows.map(({ cells }) => sum(cells.map(({ span }) => span))))).toEqual(new Set([widths.length]));
    }
  }
});

test.each([
  ["for i in range(3):\n    print(i)\nKết quả là gì?", true],
  ["A = [1, 2]\nprint(A)", true],
  ["    x += 1\nprint(x)", true],
  ["Cho đoạn chương trình:\nfor i in A:\n    print(i)", false],
  ["pH của dung dịch sau:\nHCl 0,01 M", false],
  ["print(2 ** 3) in ra gì?", false],
])("the stem %j begins under its label: %s", (deBai, isUnder) => {
  const model = examModel([choice("q1", { deBai })], 2);
  const set = examDocuments(model, shuffled(1));
  const stem = set.codes[0]!.blocks.find((block) => block.t === "p" && block.cls.includes("question"));
  expect(stem?.t === "p" && stem.c[2]?.t === "br").toBe(isUnder);
  expect(examExportChecks(model, shuffled(1), set).filter(({ result }) => result === "block")).toEqual([]);
});

test.each([
  [1, "PHẦN II. TỰ LUẬN (3,0 điểm)", "Bài 1. (1,0 điểm) (Nhận biết) Giải phương trình."],
  [2, "PHẦN I. TỰ LUẬN (3,0 điểm)", "Câu 1. (1,0 điểm) Giải phương trình."],
] as const)("an exam of essays only, in layout %i", (layout, section, stem) => {
  const { codes, teacher } = examDocuments(examModel([essay("q1")], layout, withEssays(1)));
  expect([lines(codes[0]!, "section"), lines(codes[0]!, "essay")]).toEqual([[section], [stem]]);
  expect([...grids(codes[0]!, "sheet"), ...grids(teacher[0]!, "answers")]).toEqual([]);
  // A label is kept on the page of what follows.
  expect(lines(teacher[0]!, "label")).toEqual([`${stem.slice(0, 5)} (1,0 điểm)`]);
});

test.each([
  ["one code", 2, shuffled(1, false), [["101"]]],
  ["codes that do not differ", 2, shuffled(3, false), [["Mọi mã đề"]]],
  ["the same in the appendix", 1, shuffled(2, false), [["101", "102"]]],
  ["ten codes", 2, shuffled(10), [range(8).map((at) => `${101 + at}`), ["109", "110"]]],
] as const)("the columns of the answers: %s", (_, layout, options, labels) => {
  const [answers] = examDocuments(examModel(choices(9), layout), options).teacher;
  expect(grids(answers!, "answers").map(([head]) => head!.slice(1))).toEqual(labels);
});

test("a part built alone is the document of the whole set", () => {
  const { codes, teacher } = examDocuments(fullExam(2), shuffled(3));
  const alone = ([103, "answers", 104, "appendix"] as const).map((part) =>
    examPartDocument(fullExam(2), shuffled(3), part),
  );
  expect(alone).toEqual([codes[2], teacher[0], null, null]);
});

test("the answer sheet has a box for each question and no more", () =>
  expect(grids(examDocuments(examModel(choices(17))).codes[0]!, "sheet")[0]!.at(-1)).toEqual([
    "17. A B C D",
    ...Array(7).fill(""),
  ]));

test.each([
  ["tỉ lệ thuận", 4],
  ["HOMO WWW MM", 2],
  [String.raw`$\dfrac{a^3\sqrt{3}}{12} + \overrightarrow{AB}$`, 4],
  [String.raw`$\ce{CH2Br-CHBr-CH2-CH3}$`, 2],
  [String.raw`$\{1;2;3;4;6;9;12;18;36\}$`, 2],
  ["$F(x) = x^2 + e^x + 2$", 2],
  ["x".repeat(41), 1],
  ["$$x$$", 1],
  ["a\nb", 1],
])("the option %j stands %i to a line", (text, columns) => expect(optionColumns(["", "a", "b", text])).toBe(columns));

test("the specification numbers each part by itself, and tells a missing anchor from a wrong one", () => {
  const questions = [choice("q1", { yccdMa: null }), essay("q2", { yccdMa: "tudo.f9.1" }), essay("q3")];
  const matrix = findExamDocument(examDocuments(examModel(questions)), "matrix")!;
  expect(grids(matrix, "spec")[0]!.slice(1)).toEqual([
    ["I", "1", "Nhận biết", "Chủ đề 1", "Chưa neo YCCĐ"],
    ["II", "1", "Nhận biết", "Chủ đề 1", "Mã neo không thuộc chủ đề"],
    ["II", "2", "Nhận biết", "Chủ đề 1", "Nhận biết được khái niệm."],
  ]);
  expect(lines(matrix, "note")).toContain("Tự luận lấy từ: Chủ đề 1 · Nhận biết (2 câu).");
});

test.each([
  [1, "combined", ["code", "code", "appendix"]],
  [1, "answers", undefined],
  [2, "combined", undefined],
  [2, "appendix", undefined],
  [2, "matrix", ["matrix"]],
] as const)("layout %i, asked for %s", (layout, wanted, kinds) =>
  expect(
    documentsFor(examDocuments(examModel(choices(1), layout), shuffled(2)), wanted)?.map(({ kind }) => kind),
  ).toEqual(kinds),
);

test.each([
  ["nguvan", 5, "Tiếng Việt", "de-tieng-viet-lop5-20260315.pdf"],
  ["nguvan", 6, "Ngữ văn", "de-ngu-van-lop6-20260315.pdf"],
  ["gdcd", 9, "Giáo dục công dân", "de-giao-duc-cong-dan-lop9-20260315.pdf"],
  ["gdcd", 10, "Giáo dục kinh tế và pháp luật", "de-giao-duc-kinh-te-va-phap-luat-lop10-20260315.pdf"],
] as const)("%s in grade %i is called %s on the paper, in the title and in the file's name", (mon, lop, name, file) => {
  const model = examModel(choices(1), 2, { mon, lop });
  expect(JSON.stringify(examDocuments(model).codes[0])).toContain(name);
  expect(examShortTitle(model.setup)).toContain(`${name} ${lop}`);
  expect(examExportFileName({ ...model.setup, at: new Date("2026-03-15"), ext: "pdf" })).toBe(file);
});

test.each([
  ["kt45", 90],
  ["kt45", 15],
  ["kt15", 45],
] as const)("a test of the kind %s that takes %i minutes is headed so", (loaiDe, thoiGian) => {
  const model = examModel(choices(1), 2, { loaiDe, thoiGian });
  expect(JSON.stringify(examDocuments(model).codes[0])).toContain(`ĐỀ KIỂM TRA ${thoiGian} PHÚT`);
  expect(examShortTitle(model.setup)).toContain(`Kiểm tra ${thoiGian} phút`);
});
