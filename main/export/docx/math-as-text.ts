/**
 * LibreOffice draws every equation at one size, and cuts off what a narrow cell cannot hold. So a formula that must be
 * set smaller is written as text where text can say it: signs in a row, with their brackets and indices.
 */
import type { IRunOptions } from "docx";
import { unescapeXml } from "../xml.ts";

/** On every machine, and no wider than the typesetter's own, by which the room was measured. */
const FONT = "Times New Roman";

const TAG = /<(\/?)m:(\w+)(?: m:val="([^"]*)")?[^>]*>([^<]*)/g;
const ROW_ELEMENTS = new Set("oMath r rPr lit nor sty t d dPr begChr endChr e sSub sub sSup sup".split(" "));

/** Text would break at the blanks of a number or a unit. */
const unbroken = (text: string) => text.replace(/[ \u2000-\u200a]/g, "\u00a0").replaceAll("\u200b", "");

/** The runs of a formula in Office Math; null for a fraction, a root, an index of an index and the like. */
export function mathAsText(xml: string) {
  const runs: IRunOptions[] = [];
  const closers: string[] = [];
  let index: string | undefined;
  let face = "i";
  const write = (text: string, face = "p") =>
    runs.push({
      text: unbroken(unescapeXml(text)),
      font: FONT,
      italics: face.includes("i"),
      ...(face.includes("b") && { bold: true }),
      ...(index && { [`${index}Script`]: true }),
    });
  for (const [, isEnd, name = "", value = "", text = ""] of xml.matchAll(TAG)) {
    const isIndex = name === "sub" || name === "sup";
    if (!ROW_ELEMENTS.has(name) || (isIndex && !isEnd && index)) return null;
    if (isIndex) index = isEnd ? undefined : name === "sub" ? "sub" : "super";
    else if (name === "r") face = "i";
    else if (name === "sty" || name === "nor") face = value;
    else if (name === "t" && !isEnd) write(text, face);
    else if (name === "begChr") write(value);
    else if (name === "endChr") closers.push(value);
    else if (name === "d" && isEnd) write(closers.pop()!);
  }
  return runs;
}
