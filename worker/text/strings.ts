/** Small facts about any text, and the two ways in which the worker tidies one. */

/** Composes the text and makes every run of blanks one space. Line feeds inside it stay. */
export const normalizeSpaces = (text: string) =>
  text
    .normalize("NFC")
    .replace(/[^\S\n]+/g, " ")
    .trim();

/** Composes the text and makes it one line with single spaces. */
export const singleLine = (text: string) => text.normalize("NFC").replace(/\s+/g, " ").trim();

export const countMatches = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

export const countWords = (text: string) => countMatches(text, /\S+/g);

export const hasLetter = (text: string) => /\p{L}/u.test(text);

export const isAllCaps = (text: string) => hasLetter(text) && text === text.toUpperCase();

export const endsSentence = (text: string) => /[.:;?!…]["'”’)\]]*$/.test(text.trim());

/** Looks at the first letter, whatever stands before it. */
export function startsLowercase(text: string) {
  const letter = /\p{L}/u.exec(text)?.[0];
  return letter !== undefined && letter !== letter.toUpperCase();
}
