/** Roman numerals, by which chapters, parts and appendices are numbered. */

const WELL_FORMED = /^(?=.)M{0,3}(?:CM|CD|D?C{0,3})(?:XC|XL|L?X{0,3})(?:IX|IV|V?I{0,3})$/;
const SYMBOLS: Record<string, number> = { I: 1, V: 5, X: 10, L: 50, C: 100, D: 500, M: 1000 };

/** In either letter case. Null for anything but a well-formed numeral. */
export function parseRoman(text: string): number | null {
  const numeral = text.toUpperCase();
  if (!WELL_FORMED.test(numeral)) return null;
  const values = Array.from(numeral, (symbol) => SYMBOLS[symbol]!);
  return values.reduce((sum, value, index) => sum + (value < (values[index + 1] ?? 0) ? -value : value), 0);
}
