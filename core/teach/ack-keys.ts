/**
 * The keys under which a warning of the quality gates may be acknowledged, by kind of artifact. The interface sends
 * them, the commands and the store check them.
 */
import type { ArtifactKind } from "../artifact/record.ts";
import { EXAM_ACK_KEY_PATTERN } from "../exam/gates.ts";
import { DECK_ACK_KEY, LESSON_ACK_KEY } from "./gates.ts";

export const ACK_KEY_PATTERN: Record<ArtifactKind, RegExp> = {
  exam: EXAM_ACK_KEY_PATTERN,
  lesson: LESSON_ACK_KEY,
  deck: DECK_ACK_KEY,
};
