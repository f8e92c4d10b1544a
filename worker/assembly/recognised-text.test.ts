/*
 * Checks what becomes of a one-page PDF once the recognised lines for it have arrived. `read`
 * hands the page's own runs, its picture share and those lines to `assembleReading`, and the tests
 * look at the routes, statuses, blocks and sections that come out. Own runs are placed in points
 * and recognised lines in fractions of the page, so `line` divides by 595 and 842 to bring both to
 * one scale. The table varies the page and its lines, and the last test varies the size of type on
 * a scan.
 */
import { expect, test } from "vitest";
import { foldAccents } from "#core/base/plain-text.ts";
import type { ReadPage } from "../read-page.ts";
import { DOCUMENT_ID, lines, page, run } from "../testing/pages.ts";
import { assembleReading } from "./assemble-reading.ts";

const SENTENCE = "Học sinh đọc kỹ đề bài rồi trả lời các câu hỏi ở bên dưới";
const EXAM = Array<string>(5).fill(SENTENCE);
/**
 * One odd word in sixteen is enough to flag a scan, yet a page's own text with the same share of
 * them is still kept.
 */
const ODD = EXAM.map((line) => `${line} sinx`);
const GUESS = EXAM.map((line) => `${line} đưóc`);
const FULL_PAGE = [...ODD, ...ODD, ...ODD].map((line, at) => `${line} ${at}`);
const WATERMARK = Array<string>(20).fill("tải về từ thư viện của nhà trường");
const NOISE = Array<string>(5).fill("wrtz qpl mnbv xcvb lkjh");

/** A line of type of 12 points on an A4 page, unless it is said to be taller or wider. */
const line = (text: string, row: number, { taller = 1, wider = 1 } = {}) => ({
  text,
  box: { x: 0.1, y: (200 + 16 * row - 12 * taller) / 842, w: (text.length * 5 * wider) / 595, h: (12 * taller) / 842 },
});
/**
 * An empty `recognised` still counts as an answer: `lines` is then an empty list and not
 * undefined, so the page stops waiting.
 */
const read = (own: Partial<ReadPage>, recognised: ReturnType<typeof line>[]) =>
  assembleReading({ kind: "pdf", pages: [page(own)] }, DOCUMENT_ID, [{ pageNo: 1, lines: recognised }]);

const scan = { imageRatio: 1 };
/**
 * The title stands at 100 points and the first recognised line ends at 200, so the title is
 * expected ahead of the recognised text.
 */
const titled = (imageRatio: number) => ({ typeset: true, runs: [run("Đề số 7", 50, 100)], imageRatio });
const [title, exam, odd] = ["pdf_text: Đề số 7", `ocr: ${EXAM.join(" ")}`, ODD.join(" ")];

// "Đê sô 7" has the same words as the title once accents are folded, so it is dropped as a repeat
// and the title appears once, from the PDF. In the ornament case nothing else is left, and with a
// picture share of only 0.1 the page counts as whole.
test.each<[string, Partial<ReadPage>, string[], string, string[]]>([
  ["a clean scan", scan, EXAM, "text_ok ok", [exam]],
  ["a scan with odd words", scan, ODD, "needs_ocr ok_flagged", [`ocr: ${odd}`]],
  ["a scan that gave nothing", scan, [], "needs_ocr ok_flagged", []],
  [
    "doubtful text is better than noise",
    { runs: lines(GUESS, 50, 100) },
    NOISE,
    "needs_ocr ok_flagged",
    [`pdf_text: ${GUESS.join(" ")}`],
  ],
  ["a scanner's guess", { ...scan, runs: lines(GUESS, 50, 100) }, EXAM, "text_ok ok", [exam]],
  ["a guess without accents", { ...scan, runs: lines(EXAM.map(foldAccents), 50, 100) }, EXAM, "text_ok ok", [exam]],
  [
    "sound text under a watermark",
    { ...scan, runs: lines(ODD, 50, 100) },
    EXAM.map((line) => line.replace("đề", "đế")),
    "mixed ok_flagged",
    [`pdf_text: ${odd}`],
  ],
  ["a photograph within margins", titled(0.62), ["Đê sô 7", ...EXAM], "text_ok ok", [title, exam]],
  ["a small photograph", titled(0.1), EXAM, "text_ok ok", [title, exam]],
  ["a logo that gives scraps", titled(0.1), ["wr tz"], "mixed ok_flagged", [title]],
  ["an ornament", titled(0.1), ["Đề số 7"], "text_ok ok", [title]],
  [
    "a full page beside a picture",
    { ...titled(0.5), runs: lines(FULL_PAGE, 50, 100) },
    EXAM,
    "mixed ok_flagged",
    [`pdf_text: ${FULL_PAGE.join(" ")}`],
  ],
  [
    "a question beside a large figure",
    { ...titled(0.62), runs: lines(ODD, 50, 600) },
    ["Chương trình chính", "Bộ xử lý ngắt"],
    "mixed ok_flagged",
    [`pdf_text: ${odd}`],
  ],
  [
    "a photograph under a watermark in every line",
    { ...titled(0.62), runs: lines(WATERMARK, 50, 400) },
    EXAM,
    "text_ok ok",
    [exam, `pdf_text: ${WATERMARK.join(" ")}`],
  ],
])("a page waits no longer after its recognition: %s", (_, own, texts, state, blocks) => {
  const reading = read(
    own,
    texts.map((text, row) => line(text, row)),
  );
  expect(reading.pages.map(({ route, status }) => `${route} ${status}`)).toEqual([state]);
  // The source before each text shows which reading won, and the exact list also catches repeated
  // text and a wrong order.
  expect(reading.blocks.map(({ source, text }) => `${source}: ${text}`)).toEqual(blocks);
  expect(reading.status).toBe(blocks.length > 0 ? "read_not_mapped" : "ok_flagged");
});

test("a recognised line opens a section only when its type is clearly larger", () => {
  // Lines grow upwards from a fixed bottom edge: row 2 at 1.6 times the height ends at 232 points
  // and starts at 212.8, inside row 1, which ends at 216. Height alone, width alone, or 1.18 times
  // both must not make a heading.
  const { sections, blocks } = read(scan, [
    line("Quy chế của trường", -3, { taller: 1.5, wider: 1.5 }),
    line("Điêu 6. Làm bài", 0),
    line(SENTENCE, 1),
    line(SENTENCE, 2, { taller: 1.6 }),
    line(SENTENCE, 3, { wider: 1.3 }),
    line(SENTENCE, 4, { taller: 1.18, wider: 1.18 }),
    line("Bản sao", 6, { taller: 2, wider: 2 }),
    ...EXAM.map((text, row) => line(text, 7 + row)),
  ]);
  // The numbered line opens its section at body size and with a misread accent, and its number is
  // left out of the title.
  expect(sections.map(({ title, level }) => [title, level])).toEqual([
    ["Quy chế của trường", 1],
    ["Làm bài", 2],
  ]);
  expect(blocks.filter(({ type, text }) => type === "heading" && text.includes(SENTENCE))).toEqual([]);
  // The large "Bản sao" opens no section, so the lines after it still belong to "Làm bài".
  expect(blocks.at(-1)!.sectionId).toBe(sections[1]!.id);
});
