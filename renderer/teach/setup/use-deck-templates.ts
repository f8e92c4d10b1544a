/** The teacher's PowerPoint templates, as the setup of a deck lists them. */
import { useEffect, useEffectEvent, useRef } from "react";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { teachTexts } from "../../texts/teach-texts.ts";

/** `onLastUsed` is offered the template that was chosen last, once, when the first list arrives. */
export function useDeckTemplates(isDeck: boolean, onLastUsed: (id: string) => void) {
  const { data, reload } = useCommandQuery("listDeckTemplates", {}, { domains: [], skip: !isDeck });
  const offer = useEffectEvent(onLastUsed);
  const hasOffered = useRef(false);
  useEffect(() => {
    if (!data || hasOffered.current) return;
    hasOffered.current = true;
    const last = data.items.find(({ id }) => id === data.last);
    if (last) offer(last.id);
  }, [data]);

  function labelOf(mauId: string | null) {
    if (mauId === null) return teachTexts.lookAi;
    if (!data) return teachTexts.lookOwn;
    return data.items.find(({ id }) => id === mauId)?.ten ?? teachTexts.lookRemoved;
  }

  return { /** Absent until the list has been read. */ items: data?.items, labelOf, reload };
}
export type DeckTemplates = ReturnType<typeof useDeckTemplates>;
