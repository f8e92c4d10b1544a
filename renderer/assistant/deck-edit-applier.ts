/** While the slide editor is open, a proposal that the teacher keeps goes through it: after its saves, and into its undo. */
import type { DeckEditBlock } from "#core/assistant/blocks.ts";
import type { CommandReply } from "#core/base/errors.ts";
import type { DeckView } from "#core/teach/view.ts";
import { callCommand } from "../shell/bridge.ts";

/** Answers null for a call that it leaves to the command. */
type DeckEditApplier = (block: DeckEditBlock, keep: boolean) => Promise<CommandReply<DeckView>> | null;

let applier: DeckEditApplier | null = null;

export function setDeckEditApplier(next: DeckEditApplier | null) {
  applier = next;
}

export const applyDeckEditProposal = (block: DeckEditBlock, keep: boolean) =>
  applier?.(block, keep) ?? callCommand("applyDeckEdit", { deXuat: block.deXuat, giu: keep });
