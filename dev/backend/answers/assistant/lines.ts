/** The pieces that the made-up assistant writes with: directive lines, tables, and quotations that are really there. */
import type { ChatInput } from "#core/assistant/input.ts";
import { readSubjectAndGrade } from "../brief.ts";
import { clip, DEMO_MARK, ProblemPoser } from "../problems/pose.ts";

export const directive = (kind: string, argument: string | object) =>
  `::${kind} ${typeof argument === "string" ? argument : JSON.stringify(argument)}`;

export const suggestions = (...texts: string[]) => texts.map((text) => directive("suggest", text));

export const section = (title: string, ...lines: string[]) => [directive("section", title), ...lines];

const row = (cells: (string | number)[]) => `| ${cells.join(" | ")} |`;

export const markdownTable = (heading: string[], ...rows: (string | number)[][]) => [
  "",
  ...[heading, heading.map(() => "---"), ...rows].map(row),
  "",
];

/** The first line of every answer. */
export const opening = (sentence: string) => `${DEMO_MARK} ${sentence}`;

/** What a message is about, as far as its first words tell. */
export const topicOf = ({ message }: ChatInput) =>
  clip(message, 80)
    .replace(/["“”|$]/g, "")
    .replace(/[.?!]+$/, "");

/** Poses one problem after the other, from the field that the message names. */
export function problemsFor(input: ChatInput) {
  const { mon = "toan", lop = 10 } = readSubjectAndGrade(input.message);
  const pose = ProblemPoser();
  return () => pose({ mon, lop, chuDe: topicOf(input), yccd: [] });
}

const QUOTED_BLOCKS = 3;
const QUOTATION_MAX = 300;

const wordsOf = (text: string) => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu));

/** List items that quote the sent blocks which share the most words with the message, each with its marker. */
export function quotations({ documents = [], message }: ChatInput) {
  const asked = wordsOf(message);
  const blocks = documents.flatMap(({ passages }) =>
    passages.flatMap(({ text }) =>
      [...text.matchAll(/^(\[b:[^\]]+\]) (.*)/gm)].map(([, marker, line = ""]) => {
        // Whole clauses; and a quotation mark of the source would end ours.
        const [longest = ""] = line.split(/["'„“”‘’«»「」『』|$]|[.;]\s/).sort((a, b) => b.length - a.length);
        const words = clip(longest.trim(), QUOTATION_MAX);
        return { marker, words, shared: [...wordsOf(words)].filter((word) => asked.has(word)).length };
      }),
    ),
  );
  return blocks
    .filter(({ words }) => words !== "")
    .sort((a, b) => b.shared - a.shared)
    .slice(0, QUOTED_BLOCKS)
    .map(({ marker, words }) => `- “${words}” ${marker}`);
}
