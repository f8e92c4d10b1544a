/** Reads the markdown of an answer into tokens: GitHub's flavour, with formulas and citation markers. */
import { Lexer, Marked, type MarkedToken, type Token, type TokenizerExtension } from "marked";
import { mathSpanAt, protectTableMath, restoreTableMath } from "#core/artifact/math-spans.ts";
import { sum } from "#core/base/lists.ts";
import { truncateAtBreak } from "#core/base/plain-text.ts";
import { CITATION_MARKER } from "#core/documents/citation-markers.ts";

type MathToken = { type: "math"; raw: string; tex: string; display: boolean };
type CiteToken = { type: "cite"; raw: string; blockId: string };
export type AnswerToken = MarkedToken | MathToken | CiteToken;

const LEADING_CITATION = new RegExp(`^${CITATION_MARKER}`);
const foundAt = (index: number) => (index < 0 ? undefined : index);

/** A display formula that has its lines to itself. */
function mathBlockAt(text: string): MathToken | undefined {
  const span = mathSpanAt(text, /^ {0,3}/.exec(text)![0].length);
  const lineEnd = span?.display && /^[ \t]*(?:\n+|$)/.exec(text.slice(span.end));
  if (!span || !lineEnd) return undefined;
  return { type: "math", raw: text.slice(0, span.end + lineEnd[0].length), tex: span.tex, display: true };
}

/** So many lines of a paragraph may look like the start of a formula and be none. */
const FALSE_STARTS_MAX = 20;

/** Within this paragraph. The text lacks its first character, so only a line end shows where a line begins. */
function nextMathBlock(text: string) {
  const paragraph = text.slice(0, foundAt(text.indexOf("\n\n")));
  let tried = 0;
  for (const { index } of paragraph.matchAll(/\n {0,3}(?:\$\$|\\\[|\\begin\{)/g)) {
    if (mathBlockAt(paragraph.slice(index + 1))) return index + 1;
    if (++tried === FALSE_STARTS_MAX) break;
  }
  return undefined;
}

/** More than an answer of full length has room for. What a model that loops writes beyond them stays text. */
const FORMULAS_MAX = 1500;
const formulasRead = new WeakMap<Lexer, number>();

function withinFormulaLimit(extension: TokenizerExtension): TokenizerExtension {
  const count = (lexer: Lexer) => formulasRead.get(lexer) ?? 0;
  return {
    ...extension,
    start(text) {
      return count(this.lexer) < FORMULAS_MAX ? extension.start?.call(this, text) : undefined;
    },
    tokenizer(text, before) {
      const token = count(this.lexer) < FORMULAS_MAX ? extension.tokenizer.call(this, text, before) : undefined;
      if (token) formulasRead.set(this.lexer, count(this.lexer) + 1);
      return token;
    },
  };
}

const mathBlockExtension: TokenizerExtension = {
  name: "math",
  level: "block",
  start: nextMathBlock,
  tokenizer: mathBlockAt,
};

const mathInlineExtension: TokenizerExtension = {
  name: "math",
  level: "inline",
  // The reader stops at a backslash by itself. To search on for a true formula would take minutes where thousands are none.
  start: (text) => /^[^\\$]*(?=\$)/.exec(text)?.[0].length,
  tokenizer(text, before): MathToken | undefined {
    // The character before a dollar tells a price ("US$5") from a formula.
    const lead = text.startsWith("$") && before.at(-1)?.type === "text" ? before.at(-1)!.raw.slice(-1) : "";
    const span = mathSpanAt(lead + text, lead.length);
    if (!span) return undefined;
    return { type: "math", raw: text.slice(0, span.end - lead.length), tex: span.tex, display: span.display };
  },
};

const citeExtension: TokenizerExtension = {
  name: "cite",
  level: "inline",
  start: (text) => foundAt(text.indexOf("[b:")),
  tokenizer(text): CiteToken | undefined {
    const marker = LEADING_CITATION.exec(text);
    return marker ? { type: "cite", raw: marker[0], blockId: marker[1]! } : undefined;
  },
};

const answerLexer = new Marked({
  gfm: true,
  breaks: true,
  extensions: [withinFormulaLimit(mathBlockExtension), withinFormulaLimit(mathInlineExtension), citeExtension],
  // A line break on a line of its own opens no block of HTML. False leaves all else to the usual rule.
  tokenizer: { html: (text) => (/^ {0,3}<br\b/i.test(text) ? undefined : false) },
});

/** No answer nests its lists, quotations or emphases deeper; a model that loops does, until the page gives up. */
const DEPTH_MAX = 16;
/** A mark that is never closed is followed to the end of its paragraph: in a longer one, only through a window. */
const WHOLE_PARAGRAPH_MAX = 4000;
const WINDOW = { step: 1000, beyond: 1000 };

const plainToken = (text: string): Token => ({ type: "text", raw: text, text });

/** Its work grows with the length of a text, whatever that repeats. */
class BoundedLexer extends Lexer {
  #depth = 0;

  #nested(text: string, tokens: Token[], read: () => void) {
    this.#depth += 1;
    if (this.#depth > DEPTH_MAX) tokens.push(plainToken(text));
    else read();
    this.#depth -= 1;
  }

  override blockTokens<Tokens extends Token[]>(text: string, tokens: Token[] = [], clipped?: boolean) {
    this.#nested(text, tokens, () => super.blockTokens(text, tokens, clipped));
    return tokens as Tokens;
  }

  override inlineTokens(text: string, tokens: Token[] = []) {
    this.#nested(text, tokens, () => {
      let rest = text;
      while (rest.length > (rest === text ? WHOLE_PARAGRAPH_MAX : WINDOW.step + WINDOW.beyond)) {
        const step = firstStep(super.inlineTokens(rest.slice(0, WINDOW.step + WINDOW.beyond)));
        tokens.push(...step);
        rest = rest.slice(sum(step.map(({ raw }) => raw.length)));
      }
      super.inlineTokens(rest, tokens);
    });
    return tokens;
  }
}

/** The tokens that begin in a window's first step. Plain text beyond it may open something that the window's end hides. */
function firstStep(tokens: Token[]) {
  const step: Token[] = [];
  let room = WINDOW.step;
  for (const token of tokens) {
    if (token.raw.length < room) step.push(token);
    else return [...step, token.type === "text" ? plainToken(truncateAtBreak(token.raw, room + 1, [" "], 1)) : token];
    room -= token.raw.length;
  }
  return step;
}

/** What cannot be read is one plain paragraph. */
export function lexAnswerMarkdown(text: string): AnswerToken[] {
  try {
    const guarded = protectTableMath(text);
    const tokens = new BoundedLexer(answerLexer.defaults).lex(guarded) as AnswerToken[];
    if (guarded !== text) restoreBars(tokens);
    return tokens;
  } catch {
    return [{ type: "paragraph", raw: text, text, tokens: [plainToken(text)] }];
  }
}

function restoreBars(node: unknown) {
  if (typeof node !== "object" || node === null) return;
  for (const [name, value] of Object.entries(node)) {
    if (typeof value !== "string") restoreBars(value);
    else if (["text", "raw", "tex"].includes(name)) Object.assign(node, { [name]: restoreTableMath(value) });
  }
}

/** The last block may still turn out to continue the one before it: "2" becomes "2. ", an item of the list above. */
const OPEN_BLOCKS = 2;

/**
 * Reads a text that grows at its end. Blocks that nothing can change any more are kept, as the same records, and only
 * the rest is read again: the ten-thousandth word costs as much as the first.
 */
export function GrowingLexer() {
  let settled = { text: "", tokens: [] as AnswerToken[] };
  return (text: string) => {
    if (!text.startsWith(settled.text)) settled = { text: "", tokens: [] };
    const fresh = lexAnswerMarkdown(text.slice(settled.text.length));
    const all = [...settled.tokens, ...fresh];
    const closed = fresh.slice(0, closedCount(fresh));
    const closedText = closed.map(({ raw }) => raw).join("");
    if (closed.length > 0 && text.startsWith(closedText, settled.text.length))
      settled = { text: settled.text + closedText, tokens: [...settled.tokens, ...closed] };
    return all;
  };
}

/** How many tokens lie before the last blank line that the open blocks follow. */
function closedCount(tokens: AnswerToken[]) {
  let blocksAfter = 0;
  for (let index = tokens.length - 1; index > 0; index -= 1) {
    if (tokens[index]!.type !== "space") blocksAfter += 1;
    if (blocksAfter >= OPEN_BLOCKS && tokens[index - 1]!.raw.endsWith("\n\n")) return index;
  }
  return 0;
}
