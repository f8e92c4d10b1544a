/**
 * How the rest of the interface speaks with the assistant: it drives it through the store, tells it what is on screen,
 * and carries out what its answers offer.
 */
import { createContext, type RefObject, useContext, useLayoutEffect, useSyncExternalStore } from "react";
import type { ExamPrefillCard, TeachPrefillCard } from "#core/assistant/prefill-card.ts";
import type { AssistantScreen } from "#core/base/screen-route.ts";
import type { Level } from "#core/base/vocabularies.ts";
import type { AssistantOperations } from "./state/assistant.ts";
import type { AssistantState, ScreenContext } from "./state/state.ts";

export type { PanelState, ScreenContext } from "./state/state.ts";

export type AssistantStore = AssistantState & AssistantOperations;

/** `read` gives the same record until something changes. */
type AssistantSource = { read(): AssistantStore; subscribe(listener: () => void): () => void };

export const AssistantContext = createContext<AssistantSource | null>(null);
export const ScreenContextPublisher = createContext<((context: ScreenContext | null) => void) | null>(null);
/** The last request for the focus that a composer has served. */
export const FocusTokenContext = createContext<RefObject<number> | null>(null);
/** The end of the conversation log, where a screen may place something of its own. */
export const ChatSlotContext = createContext<{ slot: HTMLElement | null; setSlot(slot: HTMLElement | null): void }>({
  slot: null,
  setSlot() {},
});

function provided<Value>(value: Value | null) {
  if (value === null) throw new Error("useAssistant ngoài AssistantProvider");
  return value;
}

/**
 * The store changes with every key that is typed and every word that arrives. Whatever is dear to draw selects the
 * member that it needs, and is drawn again only when that one changes; the operations never do.
 */
export function useAssistant(): AssistantStore;
export function useAssistant<Part>(select: (store: AssistantStore) => Part): Part;
export function useAssistant(select = (store: AssistantStore): unknown => store) {
  const { read, subscribe } = provided(useContext(AssistantContext));
  return useSyncExternalStore(subscribe, () => select(read()));
}

/** The assistant knows what the screen last published, for as long as the screen is shown. */
export function usePublishScreenContext(context: ScreenContext, skip = false) {
  const publish = provided(useContext(ScreenContextPublisher));
  const text = JSON.stringify(context);
  useLayoutEffect(() => {
    if (skip) return;
    publish(JSON.parse(text));
    return () => publish(null);
  }, [publish, text, skip]);
}

const noteNothing: AssistantStore["noteJob"] = async () => {};
export const useNoteJob = () => useContext(AssistantContext)?.read().noteJob ?? noteNothing;

const noSubscription = () => () => {};
/** Null where there is no assistant. */
export function useAssistantPanelState() {
  const source = useContext(AssistantContext);
  return useSyncExternalStore(source?.subscribe ?? noSubscription, () => source?.read().panel ?? null);
}

export const useServedFocusToken = () => provided(useContext(FocusTokenContext));
export const useChatSlot = () => useContext(ChatSlotContext).slot;
export const useChatSlotSetter = () => useContext(ChatSlotContext).setSlot;

/** What the buttons in an answer do outside the conversation. */
export type AssistantActions = {
  openScreen(target: AssistantScreen, projectId?: string): void;
  createProject(prefill: { level: Level; name: string }): void;
  /** Both resolve to true when the work was created. */
  prefillSetup(prefill: ExamPrefillCard["prefill"], asked?: string): Promise<boolean>;
  prefillTeach(card: TeachPrefillCard, asked?: string): Promise<boolean>;
  openTool(tool: "exam" | "lesson" | "deck", projectId: string | null): void;
};

export const AssistantActionsContext = createContext<AssistantActions | null>(null);

/** Null outside the application's frame. */
export const useAssistantActions = () => useContext(AssistantActionsContext);
