/**
 * Reads the JSON object in a model's answer. Models wrap it in prose, write TeX with single backslashes, stop before the
 * last brackets, leave the quotes of HTML attributes bare and put a key one object too deep. Each of these slips has one
 * repair, which takes one pass over the text; what the value holds is for the skill's contract to judge.
 */
import { isRecord } from "#core/base/values.ts";
import { cleanAnswer } from "../clean-answer.ts";

export type JsonRepairOptions = {
  /** Allows a second reading, with stray quotes escaped. */
  quotes?: "repair";
};

/** A key that tends to land in the object before it, whose closing brace is easily dropped. Paths start at the root. */
export type MisplacedKey = { key: string; from: readonly string[]; to: readonly string[] };

type RepairedText = { text: string; repairs: number };
type RepairedValue = { value: unknown; repairs: number };

/** Returns the value and the number of repairs. When no repair helps, throws the error of the first attempt. */
export function readJsonTolerant(
  text: string,
  options: JsonRepairOptions = {},
  misplaced: readonly MisplacedKey[] = [],
): RepairedValue {
  const read = withSecondTry(
    () => parseTolerantJson(text),
    () => (options.quotes === "repair" ? parseWithQuotesEscaped(text) : undefined),
  );
  const value = cleanAnswer(read.value);
  return { value, repairs: read.repairs + moveMisplacedKeys(value, misplaced) };
}

function withSecondTry(first: () => RepairedValue, second: () => RepairedValue | undefined) {
  try {
    return first();
  } catch (error) {
    try {
      const result = second();
      if (result) return result;
    } catch {
      // The first error is about what the model wrote; this one only about our repair.
    }
    throw error;
  }
}

function parseTolerantJson(answer: string): RepairedValue {
  const { text, repairs } = repairBackslashes(firstBalancedObject(answer));
  return withSecondTry(
    () => ({ value: JSON.parse(text), repairs }),
    () => {
      const start = text.indexOf("{");
      const unfinished = start < 0 ? "" : text.slice(start).trimEnd();
      const closers = closingBrackets(unfinished);
      return closers ? { value: JSON.parse(unfinished + closers), repairs: repairs + closers.length } : undefined;
    },
  );
}

function parseWithQuotesEscaped(answer: string) {
  const escaped = repairQuotes(answer);
  if (escaped.repairs === 0) return undefined;
  const { value, repairs } = parseTolerantJson(escaped.text);
  return { value, repairs: repairs + escaped.repairs };
}

const isJsonSpace = (char: string | undefined) => char === " " || char === "\n" || char === "\r" || char === "\t";

/** The first character after `at` that is not white space. */
function nextToken(text: string, at: number) {
  let next = at + 1;
  while (isJsonSpace(text[next])) next += 1;
  return text[next];
}

/** Where the next unescaped quote after the one at `open` stands; the text's length when there is none. */
function closingQuote(text: string, open: number) {
  let at = open + 1;
  while (at < text.length && text[at] !== '"') at += text[at] === "\\" ? 2 : 1;
  return Math.min(at, text.length);
}

/** Writes a backslash before each of the ascending positions. */
function escapeAt(text: string, positions: number[]): RepairedText {
  const pieces = [0, ...positions].map((start, index) => text.slice(start, positions[index]));
  return { text: pieces.join("\\"), repairs: positions.length };
}

/** Drops what stands around the first complete object. A text without one stays as it is. */
function firstBalancedObject(text: string) {
  const start = text.indexOf("{");
  if (start < 0) return text;
  let depth = 0;
  for (let at = start; at < text.length; at += 1) {
    if (text[at] === '"') at = closingQuote(text, at);
    else if (text[at] === "{") depth += 1;
    else if (text[at] === "}" && --depth === 0) return text.slice(start, at + 1);
  }
  return text;
}

/** Doubles the backslashes that begin no escape. */
export function repairBackslashes(text: string): RepairedText {
  const repaired = text.replace(/\\(?:["\\/bfnrt]|u[\da-fA-F]{4})?/g, (found) => (found === "\\" ? "\\\\" : found));
  return { text: repaired, repairs: repaired.length - text.length };
}

/** What an object that was cut off still lacks. Nothing when it ends inside a string or its nesting is broken. */
function closingBrackets(text: string) {
  const closers: string[] = [];
  for (let at = 0; at < text.length; at += 1) {
    const char = text[at];
    if (char === '"') {
      at = closingQuote(text, at);
      if (at === text.length) return undefined;
    } else if (char === "{") closers.push("}");
    else if (char === "[") closers.push("]");
    else if ((char === "}" || char === "]") && closers.pop() !== char) return undefined;
  }
  return closers.reverse().join("") || undefined;
}

/** Escapes each quote inside a literal of the first object that is not followed by what follows a literal in JSON. */
function repairQuotes(text: string) {
  const strays: number[] = [];
  let depth = 0;
  for (let at = text.indexOf("{"); at >= 0 && at < text.length; at += 1) {
    if (text[at] === "{") depth += 1;
    else if (text[at] === "}" && --depth === 0) break;
    else if (text[at] === '"') {
      at = closingQuote(text, at);
      while (!",}]:".includes(nextToken(text, at) ?? "")) {
        strays.push(at);
        at = closingQuote(text, at);
      }
    }
  }
  return escapeAt(text, strays);
}

function objectAt(root: unknown, path: readonly string[]) {
  let value = root;
  for (const key of path) value = isRecord(value) && Object.hasOwn(value, key) ? value[key] : undefined;
  return isRecord(value) ? value : undefined;
}

/** Changes the value in place, rule after rule, and counts the moves. A key that is at its place already is kept. */
function moveMisplacedKeys(value: unknown, misplaced: readonly MisplacedKey[]) {
  let moves = 0;
  for (const { key, from, to } of misplaced) {
    const source = objectAt(value, from);
    const target = objectAt(value, to);
    if (!source || !target || !Object.hasOwn(source, key) || Object.hasOwn(target, key)) continue;
    target[key] = source[key];
    delete source[key];
    moves += 1;
  }
  return moves;
}
