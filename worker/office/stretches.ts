/**
 * The text of a paragraph or cell as stretches of one font each. An old file sets its words in a legacy font, its
 * symbols in another and what was added later in a third, so each has to be converted, or left, by itself.
 */
import type { Stretch } from "../read-page.ts";
import { loweredText, raisedText } from "../text/script-text.ts";

export interface Run extends Stretch {
  shift?: "raised" | "lowered";
}

export interface StretchedText {
  text: string;
  stretches?: Stretch[];
}

/** A symbol, an equation, a placeholder: the reader's own Unicode. */
export const exact = (text: string): Stretch => ({ text, font: null });

/** Editors cut runs at will, also in the middle of a word or an exponent. */
function merged(runs: Run[]) {
  const all: Run[] = [];
  for (const run of runs.filter(({ text }) => text)) {
    const last = all.at(-1);
    const isSame = last?.shift === run.shift && (run.shift !== undefined || last?.font === run.font);
    if (last && isSame) last.text += run.text;
    else all.push({ ...run });
  }
  return all;
}

/** Plain text has one line to stand on, so what stood above or below it says so in other characters. */
function onOneLine(runs: Run[]): Stretch[] {
  return runs.map(({ text, font, shift }, at) => {
    if (!shift) return { text, font };
    const [before, after] = [runs[at - 1]?.text ?? "", runs[at + 1]?.text ?? ""];
    const written = (shift === "raised" ? raisedText : loweredText)(text, before, after);
    return written === text ? { text, font } : exact(written);
  });
}

/** Without blanks at either end. */
export function textOfRuns(runs: Run[]): Required<StretchedText> {
  const all = onOneLine(merged(runs));
  const isWritten = ({ text }: Stretch) => text.trim() !== "";
  const stretches = all.slice(all.findIndex(isWritten), all.findLastIndex(isWritten) + 1);
  if (stretches.length > 0) {
    stretches[0]!.text = stretches[0]!.text.trimStart();
    stretches.at(-1)!.text = stretches.at(-1)!.text.trimEnd();
  }
  return { text: stretches.map(({ text }) => text).join(""), stretches };
}

/** Empty parts are left out. One without stretches has no font that could be told. */
export function joinTexts(parts: StretchedText[], separator: string) {
  const written = parts.filter(({ text }) => text);
  return textOfRuns(written.flatMap(({ text, stretches = [{ text, font: "" }] }) => [exact(separator), ...stretches]));
}
