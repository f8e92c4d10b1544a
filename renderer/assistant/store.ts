/**
 * How the rest of the interface speaks with the assistant: it drives it through the store, tells it what is on screen,
 * and carries out what its answers offer.
 */
import { createContext, useContext } from "react";
import type { ActionCard } from "#core/assistant/action-card.ts";
import type { ContextItem } from "#core/assistant/context.ts";
import type { ConversationView } from "#core/assistant/conversation.ts";
import type { CardCommand } from "#core/assistant/input.ts";
import type { AssistantScreen } from "#core/base/screen-route.ts";
import type { Level } from "#core/base/vocabularies.ts";
import type { CommandInput } from "#core/commands.ts";
import type { DeckEditTarget } from "#core/teach/deck-commands.ts";

/** What a screen tells the assistant about itself. */
export type ScreenContext = {
  /** Research reports speak as "project". */
  screen: AssistantScreen;
  projectId: string | null;
  project: {
    id: string;
    name: string;
    aiOff: boolean;
    archived: boolean;
    level?: Level;
    /** At least one document of the project has been read. */
    documents?: boolean;
  } | null;
  items: ContextItem[];
  /** What answers may offer on this screen. */
  commands: CardCommand[];
  /** The last crumb of the top bar, where it is not the screen's usual one. */
  crumb?: string;
  /** The slide that an edit by the assistant may change. */
  deck?: DeckEditTarget | null;
};

export type PanelState = "collapsed" | "open" | "expanded";

export type AssistantStore = {
  /** What the current screen published last. */
  screen: ScreenContext | null;
  /** The conversation that is shown. */
  detail: ConversationView | null;
  panel: PanelState;
  setPanel(state: PanelState): void;
  /** Puts the cursor into the composer, once. */
  requestFocus(): void;
  /** Makes a conversation current in a project, or on the home screen (null). Without one, the next question starts it. */
  showConversation(projectId: string | null, conversationId: number | null): void;
  /** Tells of a started job in its project's conversation; with `here`, in the one on screen. */
  noteJob(
    job: Omit<CommandInput<"noteJobInChat">, "conversationId" | "route">,
    options?: { here?: boolean },
  ): Promise<void> | void;
};

export const AssistantContext = createContext<AssistantStore | null>(null);

/** Null where there is no assistant: whatever would lead to it is then not offered. */
export const useAssistant = () => useContext(AssistantContext);

export const useNoteJob = (): AssistantStore["noteJob"] => useAssistant()?.noteJob ?? (() => {});

/** The end of the conversation log, where a screen may place something of its own; null while no log is shown. */
export const useChatSlot = (): HTMLElement | null => null;

/** The assistant knows what the screen last published, for as long as the screen is shown. */
export function usePublishScreenContext(_context: ScreenContext, _skip = false) {}

type Card<Command extends CardCommand> = Extract<ActionCard, { command: Command }>;
type SetupCard = Card<"prefill_setup">;
export type TeachCard = Exclude<SetupCard, { kind: "exam" }>;

/** What the buttons in an answer do outside the conversation. */
export type AssistantActions = {
  openScreen(target: AssistantScreen, projectId?: string): void;
  createProject(prefill: { level: Level; name: string }): void;
  /** Both resolve to true when the work was created. */
  prefillSetup(prefill: Extract<SetupCard, { kind: "exam" }>["prefill"]): Promise<boolean>;
  prefillTeach(card: TeachCard, asked: string): Promise<boolean>;
  openTool(tool: "exam" | "lesson" | "deck", projectId: string): void;
};

export const AssistantActionsContext = createContext<AssistantActions | null>(null);

/** Null outside the application's frame. */
export const useAssistantActions = () => useContext(AssistantActionsContext);
