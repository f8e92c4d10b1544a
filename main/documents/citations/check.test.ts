/*
 * Holds the citation code to worked examples, from the markers of an answer to the text and blocks
 * that remain. `checkCitations` runs against a small map of sent blocks, `quoteMatches` against
 * one school rule, `blockTextMap` against two passages, and `cutPartialMarker` against answers
 * that break off. Circled digits stand for full markers, and `written` expands them in the input
 * and in the expected text alike.
 */
import { expect, test } from "vitest";
import { cutPartialMarker } from "#core/documents/citation-markers.ts";
import { checkCitations } from "./check.ts";
import { quoteMatches } from "./quote-match.ts";
import { blockTextMap } from "./sent-blocks.ts";

const [doc, other] = ["0a1b2c3d-0000-4000-8000-00000000000f", "ff1b2c3d-0000-4000-8000-00000000000f"];
const RULE = "Học sinh không được dùng điện thoại trong giờ học khi chưa được giáo viên cho phép, trừ 15 phút đầu giờ.";
/**
 * Both documents have a `p1:b2` but only one has a `p1:b1`, so a marker without the document part
 * finds one block in the second case and is dropped as ambiguous in the first.
 */
const sent = new Map([
  [`${doc}:p1:b1`, RULE],
  [`${doc}:p1:b2`, "Mỗi lớp có một lớp trưởng."],
  [`${other}:p1:b2`, "Trường có một thư viện."],
]);
/** ① and ② are blocks that were sent, ⑨ is none. */
const written = (text: string) => text.replace(/[①-⑨]/g, (sign) => `[b:${doc}:p1:b${sign.normalize("NFKC")}]`);

// In "B ⑨ và ②" both markers form one group. ⑨ resolves to nothing, so ② is the first that stays
// and loses the "và" before it. Line breaks in a separator survive even then, hence "C ①\n".
test.each([
  ["a block that was not sent", "Đúng ⑨. Sai ①.", "Đúng. Sai ①."],
  ["a sloppy marker", `Đúng [ B : ${doc.toUpperCase()}:P01 : B1`, "Đúng ①"],
  ["a short id that can mean one block", "A [b:p1:b1] B [b:0a1b:p1:b2]", "A ① B ②"],
  ["a short id that can mean two", "A [b:p1:b2].", "A."],
  ["a joining word between two that stay", "A ① và ②; B ⑨ và ②; C ①,\n⑨", "A ① và ②; B ②; C ①\n"],
  ["a true quotation", "Ghi “không được dùng điện thoại”. ①", "Ghi “không được dùng điện thoại”. ①"],
  ["only the block that holds it", 'Ghi "một lớp trưởng" ①, ②.', 'Ghi "một lớp trưởng" ②.'],
  ["one false quotation of two", "«một lớp trưởng» và «hai lớp phó» ①②", "«một lớp trưởng» và «hai lớp phó»"],
  ["a quotation after its marker", "Theo ②: “hai lớp phó”.", "Theo: “hai lớp phó”."],
  ["a marker inside the quotation", "“hai lớp phó ②”", "“hai lớp phó”"],
  ["a quotation of an earlier sentence", "Bài “Lượm”. Lớp có trưởng ②", "Bài “Lượm”. Lớp có trưởng ②"],
  ["a false quotation before another citation", "“Hai lớp phó” ①, còn trưởng ②", "“Hai lớp phó”, còn trưởng ②"],
  [
    "a marker inside a marker, twice over",
    `Đúng [b[b ⑨:${doc}:p1:b8]:${doc}:p1:b1].`,
    `Đúng [b(b:${doc}:p1:b8]:${doc}:p1:b1].`,
  ],
  ["an apostrophe", "Newton's law, Ohm's law ②", "Newton's law, Ohm's law ②"],
  ["an unclosed quotation", "Ghi “hai lớp phó ②\n\nKhác ①", "Ghi “hai lớp phó\n\nKhác ①"],
])("citations: %s", (_, answer, expected) => {
  expect(checkCitations(written(answer), sent).text).toBe(written(expected));
});

test("a block is kept once, and every lost marker is counted", () => {
  expect(checkCitations(written("a ② b ⑨⑧ c ①②"), sent)).toMatchObject({
    kept: [`${doc}:p1:b2`, `${doc}:p1:b1`],
    dropped: 2,
  });
});

// One slip is allowed for every ten code points. The second quotation has 49 and exactly its 4
// allowed slips; the third has 35, so 3 are allowed, but it needs 7. "5 phút đầu giờ" matches
// letter for letter, yet fails because the block's whole number is 15.
test.each([
  ["HỌC SINH  không được dùng", true],
  ["Hoc sinh không duoc dùng điện thoại trong giờ học", true],
  ["Hoc sinh không duoc dung đien thoai", false],
  ["được giáo viên cho phép, trừ 15 phút", true],
  ["được giáo viên cho phép, trừ 45 phút đầu giờ", false],
  ["được giáo viên cho phép, trừ 1", false],
  ["5 phút đầu giờ", false],
  [RULE.replace("không ", ""), false],
  [RULE.replace("chưa", "đã"), false],
  [RULE.replace("Học sinh không", "Em"), false],
])("the block holds “%s”: %s", (quotation, holds) => {
  expect(quoteMatches(quotation, `Điều 3. ${RULE} 2. Khác.`)).toBe(holds);
});

test("a very long quotation is judged by its beginning", () => {
  // The repeats fill 992 code points, so the limit of 1000 falls inside the next number, after
  // "12345". That half number has to be dropped, or it would differ from 1234567 in the block.
  const text = "1234567 ".repeat(124).concat("ab 1234567 và nữa");
  expect(quoteMatches(`${text} thêm`, text)).toBe(true);
});

test("the blocks of passages are read back, and the rows of one table joined", () => {
  const blockIds = [`${doc}:p1:b1`, `${doc}:p1:b2`];
  const passages = [
    { text: written("① a\nb\n② hàng 1"), blockIds },
    { text: written("② hàng 2"), blockIds: blockIds.slice(1) },
  ];
  expect([...blockTextMap(passages).values()]).toEqual(["a\nb", "hàng 1\nhàng 2"]);
});

test.each([
  ["Xong [b:0a1b", true, "Xong"],
  ["Xong [b:0a1b:p1:b2", true, "Xong [b:0a1b:p1:b2"],
  ["Xong [b:0a1b:p1:b2", false, "Xong"],
  ["Xong b:0a1b2c3d-00", false, "Xong"],
  ["Kết quả a:1500, b:3000", false, "Kết quả a:1500, b:3000"],
])("an answer that ends in %s (ended well: %s)", (text, keepComplete, expected) => {
  expect(cutPartialMarker(text, keepComplete)).toBe(expected);
});
