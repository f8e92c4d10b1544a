/** Cuts Markdown into the paragraphs of a report. Each is drawn by itself, so none may end inside a code block. */
import { isBlank } from "#core/base/plain-text.ts";

/** The marks, and the language after them. Backticks that close on the same line are inline code. */
const FENCE = /^\s*(?:(?:[-*+]|\d+[.)]) +)?(`{3,}(?!.*`)|~{3,})(.*)$/;

/** The marks of the code block that is open after this line. */
function fenceAfter(open: string | null, line: string) {
  const [, marks, language = ""] = FENCE.exec(line) ?? [];
  if (!marks || !open) return marks ?? open;
  return marks.startsWith(open) && isBlank(language) ? null : open;
}

export function splitParagraphs(text: string) {
  const paragraphs: string[][] = [[]];
  let fence: string | null = null;
  for (const line of text.split("\n")) {
    if (!fence && isBlank(line)) paragraphs.push([]);
    else paragraphs.at(-1)!.push(line);
    fence = fenceAfter(fence, line);
  }
  return paragraphs.map((lines) => lines.join("\n"));
}
