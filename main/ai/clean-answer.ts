/**
 * Every answer of the AI passes here before anything judges or keeps it. Where a model wrote one backslash instead of
 * two, JSON has read "\frac" as a form feed and "rac", and "\nu" as a line break and "u".
 */
import { mathSpans } from "#core/artifact/math-spans.ts";
import { withoutControlChars } from "#core/base/plain-text.ts";
import { isRecord } from "#core/base/values.ts";

/** The commands of TeX that begin like an escape of JSON. */
const COMMANDS = new Set(
  `backslash bar because begin beta between bf big bigcap bigcup bigg bigl bigr binom bmod boldsymbol bot boxed bullet
  fbox flat forall frac frown nabla natural ncong ne nearrow neg neq newline nexists ngeq ngtr ni nleq nless nmid
  nolimits nonumber not notin nparallel nsim nsubseteq nsupseteq nu nwarrow rVert raisebox rangle rbrace rbrack rceil
  rfloor rho right rightarrow rightharpoonup rightleftharpoons rm rtimes rule rvert tag tan tanh tau tbinom text textbf
  textcolor textit textrm textstyle texttt tfrac tg therefore theta thickspace thinspace tilde times to top triangle
  triangleleft triangleright`.split(/\s+/),
);

/** A line break at the beginning of a row is none: "\\\nu_2" goes on with "u_2". Of "\begin", "\b" may be lost too. */
const LOST_BACKSLASH = /[\b\f\n\r\t](?=([\p{L}\p{M}]+))(?<!(?:\$\$|\\\[?|egin\{\w+\*?\})\s*\n)/gu;

/** With one backslash of two, what parts the rows has become a blank. */
const UNPARTED_ROWS = /\\begin\{(?:(?!\\(?:\\|begin|end)).)*\\end/gs;
/** One that is meant stands right behind what it parts, as in "10\ \text{m}"; "\y" and "\-2" are no commands. */
const LOST_ROW_END = /(?<=\s)\\(?=\s)|\\(?=[\n\d+-]|&=|[a-z](?![A-Za-z]))/g;

/** "\f" for a form feed. */
const written = (control: string) => JSON.stringify(control).slice(1, -1);

function withTexRestored(text: string) {
  // A backslash in place of each lets "A$\to$B" be found, and leaves every formula where it is.
  const formulas = mathSpans(text.replace(/[\b\f\r\t](?=[a-z])/g, "\\"), 0);
  let formula = formulas.next().value;
  const restored = text.replace(LOST_BACKSLASH, (control: string, letters: string, at: number) => {
    while (formula && formula.end <= at) formula = formulas.next().value;
    const inFormula = formula && formula.start < at;
    const isCommand = COMMANDS.has(written(control).slice(1) + letters);
    // Tabs and line breaks are also meant as such.
    const isLost = /[\b\f\r]/.test(control) ? inFormula || isCommand : inFormula && isCommand;
    return isLost ? written(control) : control;
  });
  return restored.replace(UNPARTED_ROWS, (rows) => rows.replace(LOST_ROW_END, "\\\\"));
}

function cleanText(text: string, key: string) {
  if (!/\p{Cc}|\\begin/u.test(text)) return text;
  const restored = key === "js" || key === "css" ? text.replace(/[\b\f]/g, written) : withTexRestored(text);
  return withoutControlChars(restored).replace(/\r\n?/g, "\n");
}

export function cleanAnswer(answer: unknown, key = ""): unknown {
  if (typeof answer === "string") return cleanText(answer, key);
  if (Array.isArray(answer)) return answer.map((item) => cleanAnswer(item));
  if (!isRecord(answer)) return answer;
  return Object.fromEntries(Object.entries(answer).map(([name, field]) => [name, cleanAnswer(field, name)]));
}
