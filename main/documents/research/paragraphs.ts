/** Cuts Markdown into the paragraphs of a report. Each is drawn by itself, so none may end inside a code block. */
import { RESEARCH_LIMITS } from "#core/assistant/research.ts";
import { isBlank, truncateAtBreak } from "#core/base/plain-text.ts";

/** The marks, and the language after them. Backticks that close on the same line are inline code. */
const FENCE = /^\s*(?:(?:[-*+]|\d+[.)]) +)?(`{3,}(?!.*`)|~{3,})(.*)$/;
/** Enough for the line that closes a code block where it has to be cut, and for the one that opens it again. */
const FENCE_MAX = 40;
const TABLE_HEADS = /^\|.*\n\|[ :|-]+\n/gm;

type Fence = { marks: string; language: string } | null;

/** The code block that is open after this line. */
function fenceAfter(open: Fence, line: string): Fence {
  const [, marks, language = ""] = FENCE.exec(line) ?? [];
  if (!marks || marks.length + language.length >= FENCE_MAX) return open;
  if (!open) return { marks, language };
  return marks.startsWith(open.marks) && isBlank(language) ? null : open;
}

export function splitParagraphs(text: string) {
  const paragraphs: string[][] = [[]];
  let fence: Fence = null;
  for (const line of text.split("\n")) {
    if (!fence && isBlank(line)) paragraphs.push([]);
    else paragraphs.at(-1)!.push(line);
    fence = fenceAfter(fence, line);
  }
  return paragraphs.map((lines) => lines.join("\n"));
}

/** Rows without their head would be drawn as text. */
function headOfCutTable(first: string, rest: string) {
  const head = (rest.startsWith("|") && first.match(TABLE_HEADS)?.at(-1)) || "";
  return head.length < first.length / 2 ? head : "";
}

function withinLength(paragraph: string): string[] {
  if (paragraph.length <= RESEARCH_LIMITS.paragraph) return [paragraph];
  const first = truncateAtBreak(paragraph, RESEARCH_LIMITS.paragraph - FENCE_MAX, ["\n", " "]);
  const rest = paragraph.slice(first.length).replace(/^\s/, "");
  const fence = first.split("\n").reduce(fenceAfter, null);
  if (!fence) return [first, ...withinLength(headOfCutTable(first, rest) + rest)];
  return [`${first}\n${fence.marks}`, ...withinLength(`${fence.marks}${fence.language}\n${rest}`)];
}

/** Loses nothing: a long paragraph goes on in the next, and the last ones are joined until they are few enough. */
export function fitParagraphs(given: readonly string[]) {
  const paragraphs = given.flatMap(withinLength);
  for (let at = paragraphs.length - 2; at >= 0 && paragraphs.length > RESEARCH_LIMITS.paragraphs; at -= 1) {
    const joined = `${paragraphs[at]}\n\n${paragraphs[at + 1]}`;
    if (joined.length <= RESEARCH_LIMITS.paragraph) paragraphs.splice(at, 2, joined);
  }
  return paragraphs;
}
