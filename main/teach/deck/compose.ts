/** How decks join the application, and with them bundles and the export of plans and decks. */
import { BUNDLE_COMMANDS, TEACH_EXPORT_COMMANDS } from "#core/teach/commands.ts";
import { DECK_COMMANDS, DECK_EDIT_COMMANDS, DECK_JOB_COMMANDS } from "#core/teach/deck-commands.ts";
import type { Retrieval } from "../../documents/retrieval/compose.ts";
import { onDemand } from "../../host/on-demand.ts";
import { LiveDeckEdits } from "./live-edits.ts";
import { DeckEditProposals } from "./proposals.ts";
import type { DeckWiringNeeds, LessonServices } from "./wiring.ts";

const CONTRACT = {
  ...DECK_COMMANDS,
  ...DECK_JOB_COMMANDS,
  ...DECK_EDIT_COMMANDS,
  ...TEACH_EXPORT_COMMANDS,
  ...BUNDLE_COMMANDS,
};

interface DeckNeeds extends Omit<DeckWiringNeeds, "chatBusy" | "lockedBlocks"> {
  retrieval: Pick<Retrieval, "service">;
  lessonServices(): Promise<LessonServices>;
  assistantServices(): Promise<{ chat: { liveCallId(conversationId: number): string | null } }>;
}

/** `liveEdits` is the side of the conversations on which deck edits answer. */
export function composeDecks(needs: DeckNeeds) {
  const proposals = DeckEditProposals();
  const liveEdits = LiveDeckEdits({ ...needs, proposals });
  const domain = onDemand(CONTRACT, async () => {
    const { wireDeckServices } = await import("./wiring.ts");
    const { chat } = await needs.assistantServices();
    const chatBusy = (conversationId: number) => chat.liveCallId(conversationId) !== null;
    const { lockedBlocks } = await needs.retrieval.service();
    return wireDeckServices({
      ...needs,
      ...(await needs.lessonServices()),
      chatBusy,
      lockedBlocks,
      proposals,
      liveEdits,
    });
  });
  return { ...domain, liveEdits, beforeSignOut: proposals.clear };
}
