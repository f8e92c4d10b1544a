/**
 * Tells a spreadsheet formula in a table cell from text that merely starts with "=". Only what reads from end to end as
 * a calculation counts: anything else would damage a workbook, or make it reach outside when it is opened.
 */

type FormulaToken =
  /** `sheet` is the sheet's name without its quotes, `cells` the rest: a cell, a range, or whole columns. */
  | { kind: "reference"; text: string; sheet: string | undefined; cells: string }
  /** A "call" is a function's name with its opening bracket. */
  | { kind: "string" | "number" | "truth" | "call" | "sign" | "space"; text: string };

const COLUMN = String.raw`\$?[A-Z]{1,3}`;
const CELL = String.raw`${COLUMN}\$?[1-9]\d{0,6}`;
/** Square brackets and backslashes would name another file. */
const SHEET = String.raw`'(?<quoted>(?:[^'\[\]\\]|'')+)'|(?<bare>[\p{L}_][\p{L}\p{N}_.]*)`;

const tokenPattern = (decimalSigns: string) =>
  new RegExp(
    [
      `(?<string>"(?:[^"]|"")*")`,
      String.raw`(?<call>[A-Za-z][A-Za-z\d.]*\()`,
      `(?<reference>(?:(?:${SHEET})!)?(?<cells>${CELL}(?::${CELL})?|${COLUMN}:${COLUMN}))`,
      String.raw`(?<number>\d+(?:[${decimalSigns}]\d+)?(?:E[+-]?\d+)?)`,
      "(?<truth>TRUE|FALSE)",
      "(?<sign><>|<=|>=|[-+*/^&=<>%(),;])",
      "(?<space> +)",
    ].join("|"),
    "uy",
  );

const WITH_DECIMAL_COMMA = tokenPattern(".,");
const WITH_SEPARATING_COMMA = tokenPattern(".");
const PLAIN_KINDS = ["string", "call", "number", "truth", "sign", "space"] as const;

/** Functions that start a program or call a server. INDIRECT opens whatever file or address its text names. */
const OUTSIDE_CALL = /^(?:CALL|DDE|EXEC|HYPERLINK|IMAGE|IMPORT\w*|INDIRECT|REGISTER(?:\.ID)?|RTD|WEBSERVICE)\($/i;

function tokenAt(source: string, at: number, pattern: RegExp): FormulaToken | undefined {
  pattern.lastIndex = at;
  const match = pattern.exec(source);
  if (!match) return undefined;
  const { 0: text, groups = {} } = match;
  const kind = PLAIN_KINDS.find((name) => groups[name] !== undefined);
  if (kind) return { kind, text };
  return { kind: "reference", text, sheet: groups.quoted?.replaceAll("''", "'") ?? groups.bare, cells: groups.cells! };
}

/**
 * The tokens after the "=", or null for a text that is no formula. A comma between digits is a decimal comma, except
 * among a function's arguments in a formula that does not separate them by semicolons.
 */
export function readFormula(cellText: string): FormulaToken[] | null {
  const source = /^=\s*(.+)$/.exec(cellText.trim())?.[1];
  if (!source) return null;
  const usesSemicolons = source.replace(/"[^"]*"|'[^']*'/g, "").includes(";");
  const tokens: FormulaToken[] = [];
  const open: ("call" | "group")[] = [];
  let afterOperand = false;
  /** An argument may be left out: a separator or the closing bracket may come now. */
  let atArgument = false;

  for (let at = 0; at < source.length; at += tokens.at(-1)!.text.length) {
    const inCall = open.at(-1) === "call";
    const token = tokenAt(source, at, inCall && !usesSemicolons ? WITH_SEPARATING_COMMA : WITH_DECIMAL_COMMA);
    if (!token || OUTSIDE_CALL.test(token.text)) return null;
    tokens.push(token);
    const { kind, text } = token;
    if (kind === "space") continue;
    const separates = text === "," || text === ";";
    if (kind !== "sign" || text === "(") {
      if (afterOperand) return null;
      if (text.endsWith("(")) open.push(kind === "call" ? "call" : "group");
    } else if (separates || text === ")") {
      if (!(afterOperand || atArgument) || !(separates ? inCall : open.pop())) return null;
    } else if (!afterOperand && text !== "+" && text !== "-") {
      return null;
    }
    afterOperand = kind === "sign" ? text === ")" || text === "%" : kind !== "call";
    atArgument = kind === "call" || separates;
  }
  return afterOperand && open.length === 0 ? tokens : null;
}

export const isFormula = (cellText: string) => readFormula(cellText) !== null;

/** The formula as it reads when copied `rows` rows down: rows that a dollar sign pins stay. Text stays as it is. */
export function copyDown(cellText: string, rows: number) {
  const tokens = rows > 0 && readFormula(cellText);
  if (!tokens) return cellText;
  const move = (token: FormulaToken) =>
    token.kind === "reference"
      ? token.text.slice(0, -token.cells.length) +
        token.cells.replace(/(?<=[A-Z])\d+/g, (row) => String(Number(row) + rows))
      : token.text;
  return `=${tokens.map(move).join("")}`;
}
