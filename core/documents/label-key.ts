/** One spelling for the many ways to write the name of a part of a document: "CHƯƠNG IV" and "chuong 4" are the same. */
import { collapseSpaces, foldAccents } from "../base/plain-text.ts";
import { parseRoman } from "../base/roman.ts";

export const inDigits = (number: string) => String(parseRoman(number) ?? number);
/** "Phụ lục C" is the third appendix, not the hundredth. */
const appendixNumber = (number: string) => (/^[a-h]$/.test(number) ? number : inDigits(number));

/** Any other word before a number begins a course code, which is written without the blank. */
const NUMBERED_WORDS = "dieu khoan diem bang hinh chuong phan bai tuan cau slide muc".split(" ");

export function labelKey(label: string) {
  const lower = collapseSpaces(label.normalize("NFC").toLowerCase()).replace(
    /^(chương|phần|phụ lục) ([ivxlc]+)$/,
    (_, word: string, number: string) => `${word} ${word === "phụ lục" ? appendixNumber(number) : inDigits(number)}`,
  );
  return collapseSpaces(foldAccents(lower)).replace(
    /^([a-z]{2,6}) (\d{2,5}[a-z]?)$/,
    (key, word: string, number: string) => (NUMBERED_WORDS.includes(word) ? key : word + number),
  );
}
