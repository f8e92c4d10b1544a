/** What the output checks have in common: the list of problems, and the faults that no text of an answer may have. */
import { mathSpans } from "#core/artifact/math-spans.ts";
import { isRecord } from "#core/base/values.ts";

/** The problems that were found (`false` for a rule that holds), each once, in the order given. */
export const problemList = (...findings: (string | false)[]) => [
  ...new Set(findings.filter((finding) => finding !== false)),
];

/** All but the line feed. A tab is mostly a TeX command whose backslash was read as an escape, outside any formula. */
const CONTROL_CHARACTER = /[\u0000-\u0009\u000b-\u001f]/;

const hasBrokenFormula = (text: string) =>
  [...mathSpans(text, 0)].some(({ start, tex, display }) => text[start] === "$" && !display && tex.includes("\n"));

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [];
}

export const textGuard = (value: unknown) =>
  problemList(
    ...textsIn(value).flatMap((text) => [
      CONTROL_CHARACTER.test(text) && "text.control",
      hasBrokenFormula(text) && "text.math",
    ]),
  );

/** A copy without figures, whose data is not prose: they are judged when they are stored. */
export function withoutPictures(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutPictures);
  if (!isRecord(value)) return value;
  const kept = Object.entries(value).filter(([key]) => key !== "hinh");
  return Object.fromEntries(kept.map(([key, field]) => [key, withoutPictures(field)]));
}
