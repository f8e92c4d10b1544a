/**
 * A slide's script that passed its check may still run away, until the window ends its frame. The next page then does
 * without it, for as long as this step is open and the scripts stay as they are.
 */
import { useState } from "react";
import type { StillSlides } from "#core/teach/deck-commands.ts";
import type { DeckView } from "#core/teach/view.ts";

export function useRunaway({ model: { slides }, deXuat }: DeckView) {
  const scripts = JSON.stringify([deXuat?.id, slides.map(({ js }) => js)]);
  const [last, setLast] = useState<{ scripts: string; still: StillSlides }>();
  const still = last?.scripts === scripts ? last.still : undefined;
  return {
    still,
    /** `page` was ended while it showed that slide. A timer of any slide may have done it: the first guess can be wrong. */
    blame(page: { still?: StillSlides }, shown: number) {
      const isSuspect = page.still === undefined && still !== "all" && !!slides[shown]?.js.trim();
      setLast({ scripts, still: isSuspect ? shown : "all" });
    },
  };
}
export type Runaway = ReturnType<typeof useRunaway>;
