/**
 * While the slide editor is open, the assistant's changes to the deck wait for its saves. A proposal that the teacher
 * keeps goes through it, and so into its undo.
 */
import type { DeckEditBlock } from "#core/assistant/blocks.ts";
import type { CommandReply } from "#core/base/errors.ts";
import type { DeckEditTarget } from "#core/teach/deck-commands.ts";
import type { DeckView } from "#core/teach/view.ts";
import { callCommand } from "../shell/bridge.ts";

/** Answers null for a call that it leaves to the command. */
type DeckEditApplier = (block: DeckEditBlock, keep: boolean) => Promise<CommandReply<DeckView>> | null;
/** Answers the version that the editor's saves have led to, once they have ended. */
type DeckSaves = () => Promise<Pick<DeckEditTarget, "versionId" | "revision">>;

let applier: DeckEditApplier | null = null;
let saves: DeckSaves | undefined;

export function setDeckEditApplier(next: DeckEditApplier | null, saved?: DeckSaves) {
  applier = next;
  saves = saved;
}

export const applyDeckEditProposal = (block: DeckEditBlock, keep: boolean) =>
  applier?.(block, keep) ?? callCommand("applyDeckEdit", { deXuat: block.deXuat, giu: keep });

export const afterDeckSaves = async (deck: DeckEditTarget): Promise<DeckEditTarget> => ({
  ...deck,
  ...(await saves?.()),
});
