/*
 * Checks what pageRoute makes of single pages built in memory, without reading a file. The first
 * table fixes the route and whether the text is usable, the second the repaired texts and the
 * encoding found. No proven fonts are passed in, so each page is judged by its own text alone.
 */
import { expect, test } from "vitest";
import type { ReadPage } from "../read-page.ts";
import { block, page, run } from "../testing/pages.ts";
import { pageRoute } from "./page-route.ts";

/**
 * "nước" has four letters and the space is not counted, so words(50) is 200 characters and
 * words(49) is 196.
 */
const words = (count: number) => "nước ".repeat(count);
const pdf = (text: string, fields: Partial<ReadPage> = {}) =>
  pageRoute("pdf", page({ runs: [run(text, 50, 100)], ...fields }));

// The first two rows enclose the limit for a page of text, and the third shows that a slide needs
// less. Route and usable are separate answers: 196 good characters still wait for recognition, yet
// can be laid out meanwhile.
test.each([
  ["200 characters", pdf(words(50)), "text_ok", true],
  ["196 characters", pdf(words(49)), "needs_ocr", true],
  ["a slide of 52", pdf(words(13), { slide: true }), "text_ok", true],
  ["pictures beside text", pdf(words(50), { imageRatio: 0.3 }), "mixed", true],
  ["nothing painted", pdf("", { blank: true }), "text_ok", false],
  ["nothing found", pdf(""), "needs_ocr", false],
  ["English", pdf("Students should answer every question below. ".repeat(6)), "text_ok", true],
  ["two languages", pdf(words(30) + "learning outcomes ".repeat(15)), "needs_ocr", true],
  ["unmapped glyphs", pdf(`${words(50)}\ue001\ue002`), "needs_ocr", false],
  ["a scanner's guess", pdf("Dc lap Ty do Hph phtic hoa xa hoi chu nghia ".repeat(8)), "needs_ocr", false],
  ["an unknown legacy font", pdf("Giaïo trçnh thæûc haình cho sinh viãn ".repeat(8)), "needs_ocr", false],
  ["a slide that is a picture", pageRoute("pptx", page({ imageRatio: 0.4 })), "needs_ocr", false],
  ["an unread object", pageRoute("docx", page({ blocks: [block("[Biểu đồ]", { unread: true })] })), "mixed", true],
])("%s", (_, routed, route, usable) => expect(routed).toMatchObject({ route, usable }));

test.each([
  [
    "a named font",
    [
      ["Baøi taäp", "VNI-Times"],
      ["Müller", "Arial"],
    ],
    ["Bài tập", "Müller"],
    "vni",
  ],
  [
    "a font of capitals",
    [
      ["hîp t¸c", ".VnTimeH"],
      ["nam", ".VnTimeH"],
    ],
    ["HỢP TÁC", "NAM"],
    "tcvn3",
  ],
  ["no font to tell", [["Gi¸o dôc ®\u2212îc ph¸t triÓn", "F1"]], ["Giáo dục được phát triển"], "tcvn3"],
  [
    "Unicode under a legacy name",
    [
      ["Hợp ngữ", ".VnTime"],
      ["bé", ".VnTime"],
    ],
    ["Hợp ngữ", "bé"],
    null,
  ],
  [
    "a letter that only looks right",
    [
      ["Nghị định", "Times"],
      ["NÐ-CP", "Times"],
    ],
    ["Nghị định", "NĐ-CP"],
    null,
  ],
  ["the same letter as legacy text", [["cho phÐp ®äc", ".VnTime"]], ["cho phép đọc"], "tcvn3"],
])("%s", (_, runs, texts, legacyEncoding) => {
  const blocks = runs.map(([text, font]) => block(text!, { font }));
  expect(pageRoute("docx", page({ blocks }))).toMatchObject({ texts, legacyEncoding });
});
