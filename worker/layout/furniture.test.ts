/*
 * Checks which text near a page's edges is read as page number, header or footer, and whether a
 * sentence still joins across it. Each test builds pages from body and edge runs and reads them
 * together, since the decision compares pages.
 */
import { expect, test } from "vitest";
import type { TextRun } from "../read-page.ts";
import { readRuns, run } from "../testing/pages.ts";

/**
 * Stands in neither band, so repeating on every page does not make it furniture.
 */
const BODY = run("Nội dung của trang.", 50, 300);
const top = (text: string, x = 50) => run(text, x, 40);
const foot = (text: string, x = 290) => run(text, x, 810);

// Callbacks count pages from 1; the expected types are those of page 1. A bare number counts when
// value less page index agrees on two pages: 41 - 0 and 42 - 1 do, 7 - 0 and 7 - 1 do not.
test.each<[string, number, (page: number) => TextRun[], string[]]>([
  ["numbers that advance", 2, (page) => [foot(`${page + 40}`)], ["paragraph", "page_number"]],
  ["numbers that do not", 2, () => [foot("7")], ["paragraph", "paragraph"]],
  ["a number that says so", 2, () => [foot("Trang 7")], ["paragraph", "page_number"]],
  ["a lone number on the only page", 1, () => [foot("5")], ["paragraph", "page_number"]],
  ["a year there", 1, () => [foot("2025")], ["paragraph", "paragraph"]],
  ["a header with changing digits", 3, (page) => [top(`Ngày ${page} tháng 5`)], ["header", "paragraph"]],
  ["a line on two pages of six", 6, (page) => (page <= 2 ? [top("Sở giáo dục")] : []), ["paragraph", "paragraph"]],
  ["a new article at the top of each page", 3, (page) => [top(`Điều ${page}. Hiệu lực`)], ["heading", "paragraph"]],
  [
    "a footer beside the number",
    2,
    (page) => [foot("Sở giáo dục", 50), foot(`${page}`)],
    ["paragraph", "footer", "page_number"],
  ],
  [
    "a number in a line of text",
    2,
    (page) => [foot(["Số", "Câu"][page - 1]!, 50), foot(`${page}`)],
    ["paragraph", "paragraph"],
  ],
])("%s", (_, count, furnitureOf, types) => {
  const { blocks } = readRuns(...Array.from({ length: count }, (_, index) => [BODY, ...furnitureOf(index + 1)]));
  expect(blocks.filter(({ pageNo }) => pageNo === 1).map(({ type }) => type)).toEqual(types);
});

test.each([
  ["Học sinh làm", "bài ở nhà.", true, []],
  ["Học sinh làm", "Bài ở nhà.", false, ["sentence_or_heading"]],
  ["Học sinh làm.", "bài ở nhà.", false, []],
  ["Học sinh làm", "a) bài ở nhà.", false, []],
])("over the page numbers, from %j to %j", (end, start, joined, reasons) => {
  // Roman numerals advance too: 4 - 0 equals 5 - 1.
  const { pages, blocks, report } = readRuns([run(end, 50, 700), foot("iv")], [run(start, 50, 100), foot("v")]);
  expect(pages.map(({ pageLabel }) => pageLabel)).toEqual(["iv", "v"]);
  // Block 1 is the number "iv", so the second page's text is block 2.
  expect(blocks[0]!.continuesTo).toBe(joined ? blocks[2]!.id : null);
  expect(report.stitchPending.map(({ reason }) => reason)).toEqual(reasons);
});
