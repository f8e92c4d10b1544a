/**
 * Tesseract reads a word by its neighbours, and the label at the start of a line has none: "1." comes back as "l.", and
 * "Điều" without its tone. A label that is missed costs a section, so those that can be nothing else are mended.
 */
import { VIETNAMESE_LETTER_ORDER } from "../text/markers.ts";
import { endsSentence } from "../text/strings.ts";

const AMID_SPECKS = /^[_.„'‘`ˆ~^\s]*(\d{1,2}\.|[a-zđ]\)|Đi.u \d{1,3}\.)[_'`ˆ~^]*(?= )/u;
const ARTICLE = /^[ĐÐD]i[êềểếễệèe]u(?= \d{1,3}[.:] )/u;
/** Alone on its line, but for specks and the marks of the title below it. */
const CHAPTER = /^[^\p{L}\d]*Chương ([IVXJlÏÌÍ]{1,6})[^\p{L}\d]*$/u;
const STROKE = /^[lIÌÍÏ|](?=\. \p{Lu})/u;
const COMMA_FOR_STOP = /^(\d{1,2}),(?= \p{Lu}\p{Ll})/u;
const POINT = /^[a-zđ](?=\) )/;
/** Signs that come back for a letter, and the letters that they may have been. */
const MISREAD_LETTERS = new Map([
  ["Đ", "bđ"],
  ["ø", "dđ"],
  ["€", "ce"],
  ["©", "c"],
]);

/** Only "I." may be meant as it stands. It is not when "2." comes next, or an article's title just before. */
function isOne(text: string, before: string[], after: string[]) {
  const next = after.find((line) => /^(?:\d{1,2}|[IVX]+)\. /.test(line));
  return (
    !text.startsWith("I") || (next?.startsWith("2") ? !after[0]?.startsWith("1") : ARTICLE.test(before.at(-1) ?? ""))
  );
}

/** @param texts The lines of a page, in the order in which they were read. */
export function mendLabels(texts: readonly string[]) {
  const mended: string[] = [];
  for (const [index, text] of texts.entries()) {
    const chapter = CHAPTER.exec(text)?.[1];
    let line = chapter
      ? `Chương ${chapter.replace(/[^VX]/g, "I")}`
      : text.replace(AMID_SPECKS, "$1").replace(ARTICLE, "Điều");
    if (STROKE.test(line) && isOne(line, mended, texts.slice(index + 1))) line = line.replace(STROKE, "1");
    if (endsSentence(mended.at(-1) ?? "")) line = line.replace(COMMA_FOR_STOP, "$1.");
    mended.push(
      line.replace(/^.(?=\) \p{Lu})/u, (sign) => {
        const last = mended.findLast((each) => POINT.test(each))?.[0] ?? "?";
        const isNext = (letter: string) => VIETNAMESE_LETTER_ORDER.includes(last + letter);
        return [...(MISREAD_LETTERS.get(sign) ?? "")].find(isNext) ?? sign;
      }),
    );
  }
  return mended;
}
