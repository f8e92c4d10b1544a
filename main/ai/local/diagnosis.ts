/** Says where an answer broke its contract, in a form that holds no word of the answer: it goes into the log. */
import type { z } from "zod";

const ISSUES_NAMED = 3;
/** What the diagnostics log allows a step. */
const STEP_MAX = 80;

/** A key that is no identifier may be something that the model wrote. */
const segmentText = (segment: PropertyKey) =>
  typeof segment === "number" || /^[A-Za-z_]\w{0,63}$/.test(String(segment)) ? String(segment) : "*";

const issueTexts = (issue: z.core.$ZodIssue): string[] => [
  `${issue.path.map(segmentText).join(".") || "$"} ${issue.code}`,
  ...(issue.code === "invalid_union" ? issue.errors.flat().flatMap(issueTexts) : []),
];

/** Such as "questions.3.dapAn invalid_value; $ unrecognized_keys". */
export const contractDiagnosis = (issues: readonly z.core.$ZodIssue[]) =>
  [...new Set(issues.flatMap(issueTexts))].slice(0, ISSUES_NAMED).join("; ");

/** The first issue of a diagnosis as a step of the log, such as "mismatch:root:invalid_json". */
export function mismatchStep(prefix: string, diagnosis: string) {
  const text = diagnosis
    .split(";")[0]!
    .trim()
    .replaceAll("$", "root")
    .replaceAll("*", "x")
    .replace(/\s+/g, ":")
    .replace(/[^\w.:-]/g, "_");
  return `${prefix}:${text || "unknown"}`.slice(0, STEP_MAX);
}
