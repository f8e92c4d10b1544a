import type { AssistantActions } from "./store.ts";

/** The assistant beside a document. `sidebar` is the frame's rail, which the panel can call up. */
export const AssistantPanel = (_: { actions: AssistantActions; sidebar: { open: boolean; toggle: () => void } }) =>
  null;
