/**
 * Reads the formula of a plotted function, as teachers write it: "x^2-4x+3", "2|x|", "sin 2x". It comes from the AI and
 * is never run as program text; whatever this grammar does not hold makes the whole formula invalid.
 *
 *   expression = term { ("+" | "-") term }
 *   term       = unary { ["*" | "/"] unary }
 *   unary      = ("+" | "-") unary | power
 *   power      = primary [ "^" unary ]
 *   primary    = number | name | "(" expression ")" | "|" expression "|" | function argument
 */

const positive = (logarithm: (value: number) => number) => (value: number) =>
  value > 0 ? logarithm(value) : Number.NaN;

const FUNCTIONS = {
  sqrt: Math.sqrt,
  abs: Math.abs,
  sin: Math.sin,
  cos: Math.cos,
  tan: Math.tan,
  ln: positive(Math.log),
  log: positive(Math.log10),
  exp: Math.exp,
};
type FunctionName = keyof typeof FUNCTIONS;

const OPERATIONS = {
  "+": (a: number, b: number) => a + b,
  "-": (a: number, b: number) => a - b,
  "*": (a: number, b: number) => a * b,
  "/": (a: number, b: number) => (b === 0 ? Number.NaN : a / b),
  "^": Math.pow,
};
type Operation = keyof typeof OPERATIONS;

export type Formula =
  | { tag: "num"; value: number }
  | { tag: "x" }
  | { tag: "neg"; operand: Formula }
  | { tag: "bin"; operation: Operation; left: Formula; right: Formula }
  | { tag: "fn"; name: FunctionName; argument: Formula };

const VALUES = new Map<unknown, Formula>([
  ["pi", { tag: "num", value: Math.PI }],
  ["e", { tag: "num", value: Math.E }],
  ["x", { tag: "x" }],
]);

/** A number, or the text of a name or an operator. */
type Token = number | string;

/** Names need no blank between them, so the longest come first: "exp" is not e, x and a stray p. */
const TOKEN_PATTERN = /\s+|\d+(?:\.\d+)?|\.\d+|sqrt|abs|sin|cos|tan|log|exp|ln|pi|e|x|[-+*/^()|]/giy;

function tokenizeFormula(text: string): Token[] | null {
  // The blank keeps a digit after the superscript out of the exponent.
  const spelled = text.replaceAll("²", "^2 ").replaceAll("³", "^3 ");
  const pieces = spelled.match(TOKEN_PATTERN) ?? [];
  if (pieces.join("") !== spelled) return null;
  return pieces
    .filter((piece) => piece.trim())
    .map((piece) => (/\d/.test(piece) ? Number(piece) : piece.toLowerCase()));
}

const isFunction = (token: Token | undefined): token is FunctionName => Object.hasOwn(FUNCTIONS, token ?? "");

const binary = (operation: Operation, left: Formula, right: Formula): Formula => ({
  tag: "bin",
  operation,
  left,
  right,
});

export function parseFormula(text: string): Formula | null {
  const tokens = tokenizeFormula(text);
  try {
    return tokens && parseTokens(tokens);
  } catch {
    return null; // the grammar's way of giving up from any depth
  }
}

function parseTokens(tokens: readonly Token[]) {
  let at = 0;
  let openBars = 0;

  function take<const Wanted extends string>(...wanted: Wanted[]) {
    const found = wanted.find((token) => token === tokens[at]);
    if (found) at += 1;
    return found;
  }

  function fail(): never {
    throw new SyntaxError(`unexpected token at ${at}`);
  }

  function expression(): Formula {
    let left = term();
    for (let sign = take("+", "-"); sign; sign = take("+", "-")) left = binary(sign, left, term());
    return left;
  }

  function term() {
    let left = unary();
    for (let sign = productSign(); sign; sign = productSign()) left = binary(sign, left, unary());
    return left;
  }

  /** A number never starts an unwritten product (x2 is a mistake), and inside bars a bar is the closing one. */
  function productSign() {
    const next = tokens[at];
    const unwritten = VALUES.has(next) || isFunction(next) || next === "(" || (next === "|" && openBars === 0);
    return unwritten ? "*" : take("*", "/");
  }

  function unary(): Formula {
    if (take("-")) return { tag: "neg", operand: unary() };
    return take("+") ? unary() : power();
  }

  function power(): Formula {
    const base = primary();
    return take("^") ? binary("^", base, unary()) : base;
  }

  function primary(): Formula {
    const token = tokens[at++];
    if (typeof token === "number") return { tag: "num", value: token };
    if (token === "(") return closedBy(")");
    if (token === "|") return absoluteValue();
    if (isFunction(token)) return { tag: "fn", name: token, argument: take("(") ? closedBy(")") : bareArgument() };
    return VALUES.get(token) ?? fail();
  }

  function closedBy(closing: string) {
    const inside = expression();
    return take(closing) ? inside : fail();
  }

  function absoluteValue(): Formula {
    openBars += 1;
    const argument = closedBy("|");
    openBars -= 1;
    return { tag: "fn", name: "abs", argument };
  }

  /** One power, and after a number one more: sin 2x is sin(2x), but sin x cos x is a product of two functions. */
  function bareArgument() {
    const hasCoefficient = typeof tokens[at] === "number";
    const first = power();
    return hasCoefficient && VALUES.has(tokens[at]) ? binary("*", first, power()) : first;
  }

  const formula = expression();
  return at === tokens.length ? formula : fail();
}

/** NaN or infinite where the function has no value. */
export function evalFormula(formula: Formula, x: number): number {
  switch (formula.tag) {
    case "num":
      return formula.value;
    case "x":
      return x;
    case "neg":
      return -evalFormula(formula.operand, x);
    case "bin":
      return OPERATIONS[formula.operation](evalFormula(formula.left, x), evalFormula(formula.right, x));
    case "fn":
      return FUNCTIONS[formula.name](evalFormula(formula.argument, x));
  }
}
