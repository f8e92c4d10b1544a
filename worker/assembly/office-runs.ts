/**
 * Hands the texts of a Word document or a slide to the repair as runs of one font, and puts the repaired runs back.
 * All that a paragraph has in one font is one run, for two letters between two formulas are too few to be judged.
 */
import type { ReadBlock, Stretch } from "../read-page.ts";
import { GAP } from "../text/legacy-conversion.ts";
import type { FontText } from "../text/legacy-detection.ts";

export function officeRuns(blocks: ReadBlock[]) {
  const texts = blocks
    .flatMap((block) => [block, ...(block.cells ?? [])])
    .map(({ text, font, stretches = [{ text, font }] }) => ({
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
      return text.replaceAll("\u00ad", "").normalize("NFC");
    });
  }
  return { runs, textsOf };
}
