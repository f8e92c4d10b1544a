/**
 * Hands the texts of a Word document or a slide to the repair as runs of one font, and puts the repaired runs back.
 * All that a paragraph has in one font is one run, for two letters between two formulas are too few to be judged.
 */
import { PLACEHOLDERS } from "../office/content.ts";
import { exact } from "../office/stretches.ts";
import type { ReadBlock, ReadPage, Stretch } from "../read-page.ts";
import { encodingOfFont, GAP, hasUnicodeVietnamese, isTcvn3CapitalsFont } from "../text/legacy-conversion.ts";
import { type FontText, proveFonts } from "../text/legacy-detection.ts";

/** In place of a legacy font's name over text that was typed in Unicode. */
const TYPED_IN_UNICODE = "Unicode";

/** Programs lose the "ư" of TCVN3, and typists put the one of Unicode in its place. That makes no text Unicode. */
const isUnicode = (text: string) => hasUnicodeVietnamese(text.replace(/ư/gi, ""));

function apartFromUnicodeLetter(stretch: Stretch): Stretch[] {
  const { text, font } = stretch;
  if (!font || encodingOfFont(font) !== "tcvn3" || isUnicode(text)) return [stretch];
  return text
    .split(/(ư)/i)
    .map((piece, at) => (at % 2 ? exact(isTcvn3CapitalsFont(font) ? "Ư" : piece) : { text: piece, font }));
}

const isVni = ({ font }: Stretch) => encodingOfFont(font ?? "") === "vni";
const mayBeVni = (stretch: Stretch) => isVni(stretch) || (stretch.font !== null && /^[\0-\x7f]*$/.test(stretch.text));

/** A soft hyphen shows nothing and a letter of VNI is two characters, so either may have slipped into another font. */
function withWholeLetters(stretches: Stretch[]) {
  const whole: Stretch[] = [];
  for (const stretch of stretches) {
    const last = whole.at(-1);
    const pair = last ? [last, stretch] : [];
    const vni = pair.every(mayBeVni) ? pair.find(isVni) : undefined;
    if (last && last.font !== null && (vni || last.font === stretch.font || /^\u00ad+$/.test(stretch.text))) {
      last.text += stretch.text;
      last.font = (vni ?? last).font;
    } else whole.push({ ...stretch });
  }
  return whole;
}

/** Where Unicode is typed into an old file, Word takes only the letters that the old font lacks from another one. */
function withoutFalseLegacyFonts(stretches: Stretch[]) {
  const meetsUnicode = ({ text }: Stretch, at: number) =>
    (/^\p{L}/u.test(text) && isUnicode(stretches[at - 1]?.text.slice(-1) ?? "")) ||
    (/\p{L}$/u.test(text) && isUnicode(stretches[at + 1]?.text.charAt(0) ?? ""));
  const fonts = new Set(stretches.filter(meetsUnicode).map(({ font }) => font));
  return stretches.map(({ text, font }) => ({
    text,
    font: font && fonts.has(font) && encodingOfFont(font) ? TYPED_IN_UNICODE : font,
  }));
}

export function officeRuns(blocks: ReadBlock[]) {
  const texts = blocks
    .flatMap((block) => [block, ...(block.cells ?? [])])
    .map(({ text, font, stretches = [{ text, font }] }) =>
      withoutFalseLegacyFonts(withWholeLetters(stretches)).flatMap(apartFromUnicodeLetter),
    )
    .map((stretches) => ({
      stretches,
      byFont: [...Map.groupBy(stretches, ({ font }) => font)].filter(
        (group): group is [string, Stretch[]] => group[0] !== null,
      ),
    }));
  const runs: FontText[] = texts.flatMap(({ byFont }) =>
    byFont.map(([font, group]) => ({ font, text: group.map(({ text }) => text.replaceAll(GAP, "")).join(GAP) })),
  );

  /** The text of each block, followed by those of its cells. A soft hyphen that was no legacy letter is dropped. */
  function textsOf(repaired: string[]) {
    const next = repaired.values();
    return texts.map(({ stretches, byFont }) => {
      const pieces = new Map(byFont.map(([font]) => [font, next.next().value!.split(GAP).values()]));
      const text = stretches.map(({ text, font }) => (font === null ? text : pieces.get(font)!.next().value)).join("");
      const shown = text.replaceAll("\u00ad", "").normalize("NFC");
      // A typist who did not see her "ư" typed it again.
      return stretches.some(({ text }) => text.includes("\u00ad")) ? shown.replace(/(ư)ư+/gi, "$1") : shown;
    });
  }
  return { runs, textsOf };
}

/** The captions of pictures and our own placeholders are Unicode in any file, and say nothing of its fonts. */
export function provenOfficeFonts(pages: readonly ReadPage[]) {
  const { runs } = officeRuns(pages.flatMap(({ blocks }) => blocks).filter(({ type }) => type !== "figure"));
  return proveFonts(runs.filter(({ text }) => !Object.values(PLACEHOLDERS).some((own) => text.startsWith(own))));
}
