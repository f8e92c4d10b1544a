/*
 * Builds small Vietnamese documents from lines of text and checks which nodes and edges are read
 * from them. The reference tests pass the reading through `targets`, which looks an edge's end up
 * among the nodes first and the sections next, so a clause shows its label and an article its
 * title. The other tests compare nodes directly, in the order in which they were found.
 */
import { expect, test } from "vitest";
import type { DocumentReading } from "#core/documents/reading.ts";
import { readBlocks, table } from "../testing/pages.ts";

/** What each reference leads to; a question mark before the words of one that leads nowhere. */
const targets = ({ edges, nodes, sections }: DocumentReading) =>
  edges
    .filter(({ kind }) => kind === "refers_to")
    .map(
      ({ to, target }) =>
        nodes.find(({ id }) => id === to)?.label ?? sections.find(({ id }) => id === to)?.title ?? `?${target}`,
    );

/**
 * The last lines leave the tested sentence inside Điều 6, khoản 1, so a bare "khoản 1" or "điểm a"
 * must resolve there.
 */
const LAW = [
  "Chương II. Chung",
  "Điều 5. Năm",
  "1. Một.",
  "a) A.",
  "b) B.",
  "2. Hai.",
  "Bảng 2.1: Điểm",
  "Điều 6. Sáu",
  "1. Một.",
  "a) A.",
];

// "Điều 5 và 6" yields only Điều 5, since numbers alone are listed after "các". In "khoản 1 và
// Điều 5" the clause stays open: its article is ambiguous.
test.each([
  ["theo quy định tại khoản 2 Điều 5 của Luật này", ["khoản 2 Điều 5"]],
  ["tại các điểm a và b khoản 1, khoản 2 Điều 5", ["điểm a khoản 1 Điều 5", "điểm b khoản 1 Điều 5", "khoản 2 Điều 5"]],
  ["tại điểm a khoản 1 Điều này, theo điểm a khoản này", ["điểm a khoản 1 Điều 6", "điểm a khoản 1 Điều 6"]],
  ["tại khoản 1, 30 ngày sau và tại khoản 3", ["khoản 1 Điều 6", "?khoản 3"]],
  ["theo khoản 1 và Điều 5", ["?khoản 1", "Năm"]],
  ["theo Điều 5 và 6; theo các Điều 5, 6 và 7", ["Năm", "Năm", "Sáu", "?Điều 7"]],
  [
    "tại khoản 1, khoản 2 Điều 5 Nghị định số 100/2019/NĐ-CP ngày 1",
    [1, 2].map((clause) => `khoản ${clause} Điều 5 Nghị định số 100/2019/NĐ-CP`),
  ],
  ["theo Điều 5 của Luật Giáo dục và Điều 6", ["Điều 5 Luật Giáo dục"]],
  ["xem Bảng 2.1, xem chương 2, như Hình 9, theo phần lớn", ["Bảng 2.1", "Chung", "?Hình 9"]],
])("%s", (text, found) => expect(targets(readBlocks(...LAW, `Làm ${text}.`))).toEqual(found));

// The second "Điều 1" starts a new part; without parts both "Điều 2" would score equally and
// neither would be chosen.
test("of two articles with one number, a reference means the one in its own text", () => {
  const reading = readBlocks(
    "Điều 1. Ban hành",
    "Xem Điều 2.",
    "Điều 2. Hiệu lực",
    "Điều 1. Phạm vi",
    "Xem Điều 2.",
    "Điều 2. Học bổng",
  );
  expect(targets(reading)).toEqual(["Hiệu lực", "Học bổng"]);
});

// Two captions have a table above and one has a table below, so captions stand below here. "Bảng
// 1" under "Bài 2" is a separate node, and the dotted contents line gives none.
test("a caption between two tables follows the document's habit, and a continued one adds evidence", () => {
  const grid = table(["a", "b"]);
  const { nodes } = readBlocks(
    "Bài 1",
    grid,
    "Bảng 1",
    grid,
    "Bảng 1 (tiếp)",
    "Bài 2",
    "Bảng 1",
    "Bảng 2 Kết quả ...... 12",
  );
  expect(nodes.map(({ evidence }) => evidence.map((id) => id.split(":b")[1]).join())).toEqual(["2,3,4,5", "7"]);
});

// "Tuần 2-30" spans more than 20 weeks, so only its first number counts, and week 2 is already
// known.
test("a syllabus names its course, outcomes and weeks once", () => {
  const { nodes } = readBlocks(
    "Mã học phần: MTH 101",
    "CLO 1.2: Hiểu",
    table(["Tuần 1 – 2", "CLO1.2"], ["Tuần 2-30", "PLO3"]),
  );
  expect(nodes.map(({ kind, label }) => `${kind} ${label}`)).toEqual([
    "course MTH 101",
    "clo CLO1.2",
    "week Tuần 1",
    "week Tuần 2",
    "plo PLO3",
  ]);
});

// "BỘ" adds evidence to "Bộ" instead of a second term; a plain "là" outside the glossary defines
// nothing.
test("terms are defined by a phrase, by quotation marks, or in a glossary", () => {
  const { nodes } = readBlocks(
    "Điều 1. Phạm vi",
    "Bộ Giáo dục (sau đây gọi tắt là “Bộ”) quản lý. Hà Nội là thủ đô.",
    '"Tín chỉ" là đơn vị đo.',
    "Trường học là nơi dạy.",
    "Điều 2. Giải thích từ ngữ",
    "1. Học sinh được hiểu là người học.",
    "2. BỘ là cơ quan.",
  );
  const terms = nodes.filter(({ kind }) => kind === "term");
  expect(terms.map(({ label, evidence }) => `${label} ${evidence.length}`)).toEqual([
    "Bộ 2",
    "Tín chỉ 1",
    "Học sinh 1",
  ]);
});
