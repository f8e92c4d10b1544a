/**
 * Whether a block says what an answer quotes from it. A slip of one letter in ten is forgiven, since scans and models
 * both make them; another number or a lost "không" is not, since it turns the sense.
 */
import { collapseSpaces, firstCodePoints } from "#core/base/plain-text.ts";

const QUOTE_MAX_CODE_POINTS = 1000;
const CODE_POINTS_PER_SLIP = 10;
const NEGATIONS = ["không", "chưa", "chẳng"];
const NUMBER_OR_WORD = /\d+(?:[.,]\d+)*|\p{L}+/gu;

const comparable = (text: string) => collapseSpaces(text.normalize("NFC").toLowerCase());

const numbersAndNegations = (words: readonly string[]) =>
  words.filter((word) => /^\d/.test(word) || NEGATIONS.includes(word)).join(" ");

export function quoteMatches(quotation: string, blockText: string) {
  const [whole, text] = [comparable(quotation), comparable(blockText)];
  const start = firstCodePoints(whole, QUOTE_MAX_CODE_POINTS);
  // The cut must not leave half a number.
  const quote = start === whole ? whole : start.replace(/ \S*$/, "");
  if (quote === "") return true;

  const quoted = quote.match(NUMBER_OR_WORD) ?? [];
  const words = [...text.matchAll(NUMBER_OR_WORD)];
  return [...similarStretches([...quote], text)].some(({ from, to }) => {
    let first = words.findIndex((word) => word.index + word[0].length > from);
    let last = words.findLastIndex((word) => word.index < to);
    // A stretch may have dodged a word at its edge: "em được" is nearer to "được" than to "em không được".
    const lacksWords = last - first + 1 < quoted.length;
    if (lacksWords && words[first]?.[0] !== quoted[0]) first = Math.max(0, first - 1);
    if (lacksWords && words[last]?.[0] !== quoted.at(-1)) last++;
    return numbersAndNegations(words.slice(first, last + 1).map(([word]) => word)) === numbersAndNegations(quoted);
  });
}

/** So many edits turn the text from the offset `from` into a beginning of the quotation. */
type Alignment = { edits: number; from: number };

/**
 * For each place where the text comes near enough to the quotation, the stretch that comes nearest. One column of edit
 * distances moves along the text, and only the rows that can still be within reach are kept (Ukkonen's cut-off).
 */
function* similarStretches(quote: readonly string[], text: string) {
  const allowed = Math.floor(quote.length / CODE_POINTS_PER_SLIP);
  let column = Array.from({ length: allowed + 1 }, (_, edits): Alignment => ({ edits, from: 0 }));
  let nearest: (Alignment & { to: number }) | undefined;
  let to = 0;
  for (const letter of text) {
    to += letter.length;
    const next: Alignment[] = [{ edits: 0, from: to }];
    for (let row = 1; row <= Math.min(column.length, quote.length); row++) {
      const [diagonal, left, above] = [column[row - 1]!, column[row], next[row - 1]!];
      const gap = left && left.edits <= above.edits ? left : above;
      const replaced = diagonal.edits + Number(quote[row - 1] !== letter);
      next.push(
        replaced <= gap.edits + 1 ? { edits: replaced, from: diagonal.from } : { edits: gap.edits + 1, from: gap.from },
      );
    }
    while (next.at(-1)!.edits > allowed) next.pop();
    column = next;

    const match = column[quote.length];
    if (match && match.edits <= (nearest?.edits ?? allowed)) nearest = { ...match, to };
    if (nearest && (!match || allowed === 0)) {
      yield nearest;
      nearest = undefined;
    }
  }
  if (nearest) yield nearest;
}
