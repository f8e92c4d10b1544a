/** The TeX typesetter of paper, slides and screen, with the chemistry commands that the prompts promise. */
import katex, { type KatexOptions } from "katex";
import "katex/contrib/mhchem";

/** How documents set their formulas. School books draw a vector's arrow over the whole name. */
export const TEX_OPTIONS = {
  throwOnError: true,
  output: "html",
  trust: false,
  strict: "ignore",
  macros: { "\\vec": "\\overrightarrow{#1}" },
} as const satisfies KatexOptions;

/**
 * The typesetter would build "ế" from an "e" and two accents that do not sit where Vietnamese has them. As macros for
 * their own code points the letters stay whole.
 */
const WHOLE_LETTERS = Object.fromEntries(
  [..."aăâeêioôơuưyAĂÂEÊIOÔƠUƯY"]
    .flatMap((vowel) =>
      ["", "\u0300", "\u0301", "\u0303", "\u0309", "\u0323"].map((tone) => (vowel + tone).normalize()),
    )
    .filter((letter) => letter > "z")
    .map((letter) => [letter, `\\@char{${letter.codePointAt(0)}}`]),
);

/**
 * The markup of one formula; throws when it cannot be read. The typesetter writes a formula's own definitions into the
 * macro table, so each formula gets a copy.
 */
export const typeset = (tex: string, display: boolean, options: KatexOptions = TEX_OPTIONS) =>
  katex.renderToString(tex.normalize(), {
    ...options,
    displayMode: display,
    macros: { ...WHOLE_LETTERS, ...options.macros },
  });
