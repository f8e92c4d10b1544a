/** Asks the main process for a page of the deck, and again whenever the deck has changed. It shows all that is being saved. */
import { useEffect, useEffectEvent, useReducer, useState } from "react";
import type { StillSlides } from "#core/teach/deck-commands.ts";
import { MAX_SLIDES } from "#core/teach/deck-model.ts";
import type { DeckView } from "#core/teach/view.ts";
import { savesOf } from "../../artifact/saves.ts";
import { callCommand } from "../../shell/bridge.ts";

/** `start` is the slide that the page opens on, counted from 0. */
export type FramePage = {
  url: string;
  versionId: string;
  revision: number;
  start: number;
  proposalId?: string;
  still?: StillSlides;
};

/** With `proposalId`, the page shows the waiting proposal. After a failure the last page stays. */
export function useDeckFrameUrl(
  { artifact, version }: DeckView,
  mode: "sua" | "chieu",
  /** Asked whenever a page is made. */
  wanted: () => Pick<FramePage, "start" | "still">,
  proposalId?: string,
) {
  const [answer, setAnswer] = useState<{ page: FramePage | null; failed: boolean }>({ page: null, failed: false });
  const [reloadCounter, reload] = useReducer((count: number) => count + 1, 0);
  const readWanted = useEffectEvent(wanted);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the counter is there to ask the same question again
  useEffect(() => {
    let isNewest = true;
    async function ask() {
      const { artifactId, versionId, revision } = await savesOf(artifact).settled(version);
      if (!isNewest) return;
      const { start: asked, still } = readWanted();
      const start = Math.min(Math.max(asked, 0), MAX_SLIDES - 1);
      const question = { artifactId, versionId, mode, start, still, deXuat: proposalId !== undefined };
      const reply = await callCommand("deckFrameUrl", question);
      if (!isNewest) return;
      if (reply.ok)
        setAnswer({ page: { url: reply.data.url, versionId, revision, start, proposalId, still }, failed: false });
      else setAnswer(({ page }) => ({ page, failed: true }));
    }
    ask();
    return () => {
      isNewest = false;
    };
  }, [artifact.id, version.id, version.revision, mode, proposalId, reloadCounter]);

  return { ...answer, reload };
}
