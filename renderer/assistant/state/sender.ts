/** Sends the teacher's question: to the assistant, or as a request to change the slide that is on screen. */
import type { Figure } from "#core/artifact/figure.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import type { CommandOutput } from "#core/commands.ts";
import { callCommand } from "../../shell/bridge.ts";
import { conversationRouteFor } from "../../shell/routes.ts";
import type { Conversations } from "./conversations.ts";
import type { LiveCalls } from "./live-calls.ts";
import type { Passages } from "./passages.ts";
import { errorNotice, type ScreenContext, type StateCell } from "./state.ts";

/** `kieu` becomes the answer mode; `hinh` is a figure to place in the slide. */
type SendOptions = { kieu?: AssistantMode; hinh?: Figure };

/** Where a conversation of the project is opened again. */
export const currentRouteIn = (projectId: string | null) =>
  (projectId && conversationRouteFor(location.hash, projectId)) ?? undefined;

export function Sender(state: StateCell, conversations: Conversations, calls: LiveCalls, attachments: Passages) {
  let sending = false;

  async function deliver(written: string, context: ScreenContext, hinh: Figure | undefined) {
    const at = Date.now();
    const { kieu, sentItems } = state.get();
    const { projectId, screen, commands, deck } = context;
    const edit = deck && projectId && (kieu === "tro_chuyen" || hinh) ? { projectId, deck, hinh } : null;
    const text = written.trim();
    const route = currentRouteIn(projectId);

    const passages = edit ? [] : await attachments.forQuestion();
    state.set({ pending: text, draft: "", notice: null, slashOpen: false });

    const question = { conversationId: conversations.currentIn(projectId), text, route };
    const reply = edit
      ? await callCommand("editDeck", { ...question, ...edit })
      : await callCommand("sendMessage", {
          ...question,
          projectId,
          screen,
          context: sentItems,
          commands,
          ...(passages.length > 0 && { passages }),
          ...(kieu !== "tro_chuyen" && { kieu }),
        });
    if (!reply.ok) return state.set({ draft: state.get().draft || written, notice: errorNotice(reply) });

    const { conversationId, callId } = reply.data;
    calls.begin(callId, conversationId, { kieu, documents: passages.length > 0, deck: edit !== null, at });
    if (isSentMessage(reply.data)) acknowledge(reply.data);
    await conversations.show(projectId, conversationId);
  }

  function acknowledge({ contextTrimmedTo: kept, passagesDropped }: CommandOutput<"sendMessage">) {
    attachments.sent();
    if (kept !== null || passagesDropped > 0) state.set({ notice: { kind: "trimmed", kept, passagesDropped } });
  }

  /** One question at a time: another that comes meanwhile is dropped. */
  return async function send(written: string, { kieu, hinh }: SendOptions = {}) {
    const { screen } = state.get();
    if (!screen || written.trim() === "" || sending) return;
    sending = true;
    if (kieu) state.set({ kieu });
    await deliver(written, screen, hinh);
    sending = false;
    state.set({ pending: null });
  };
}

const isSentMessage = (data: CommandOutput<"editDeck">): data is CommandOutput<"sendMessage"> =>
  "passagesDropped" in data;
