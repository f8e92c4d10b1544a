/** All that the assistant's surfaces draw, and the cell in which it is kept. */
import type { Session, UsageView } from "#core/app/session.ts";
import type { ContextItem } from "#core/assistant/context.ts";
import type { ConversationView } from "#core/assistant/conversation.ts";
import type { CardCommand } from "#core/assistant/input.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import type { ErrorReply } from "#core/base/errors.ts";
import type { AssistantScreen } from "#core/base/screen-route.ts";
import type { Level } from "#core/base/vocabularies.ts";
import type { RetrievalResult } from "#core/documents/retrieval.ts";
import type { DeckEditTarget } from "#core/teach/deck-commands.ts";
import type { LiveCall } from "./live-calls.ts";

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
  /** The one chosen on the home screen. */
  level?: Level;
  /** The screen shows a research report. */
  report?: boolean;
  /** The last crumb of the top bar, where it is not the screen's usual one. */
  crumb?: string;
  /** The screen shows the conversation itself. */
  showsChat?: boolean;
  /** The slide that a request in the chat would change. */
  deck?: DeckEditTarget | null;
};

export type PanelState = "collapsed" | "open" | "expanded";

/** Found for the draft as it is typed; or pinned by the teacher, with the query that found them. */
export type AttachedDocuments = { output: RetrievalResult; pinned: boolean; query?: string };

export type AssistantNotice =
  | ({ kind: "error" } & Pick<ErrorReply, "code" | "params">)
  | { kind: "trimmed"; kept: number | null; passagesDropped: number };

export type AssistantState = {
  session: Session;
  usage: UsageView | null;
  /** What the current screen published last. */
  screen: ScreenContext | null;
  /** The screen's facts, and the passages found for the draft, go with the question. */
  attached: boolean;
  sentItems: ContextItem[];
  documents: AttachedDocuments | null;
  /** By `passageKey`; a whole document by its id. */
  removedPassages: ReadonlySet<string>;

  /** Null: the next question starts a conversation. Undefined: not known yet. */
  conversationId: number | null | undefined;
  /** The conversation that is shown. */
  detail: ConversationView | null;
  /** Its latest answer, as the stream told it. */
  live: LiveCall | null;
  /** The question on its way, until the conversation holds it. */
  pending: string | null;
  notice: AssistantNotice | null;

  panel: PanelState;
  /** An answer ended while the teacher could not see it. */
  unread: boolean;
  focusToken: number;
  /** One for all composers. */
  draft: string;
  slashOpen: boolean;
  kieu: AssistantMode;
};

/** A record that is replaced as a whole, and only when one of its members changes. */
export function Cell<Value extends object>(value: Value) {
  const listeners = new Set<() => void>();
  return {
    get: () => value,
    set(change: Partial<Value>) {
      if (Object.entries(change).every(([name, member]) => value[name as keyof Value] === member)) return;
      value = { ...value, ...change };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
export type StateCell = ReturnType<typeof Cell<AssistantState>>;

export const errorNotice = ({ code, params }: ErrorReply): AssistantNotice => ({ kind: "error", code, params });
