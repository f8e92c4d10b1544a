/** How the interface reads, writes into, stops and deletes conversations. */
import type { z } from "zod";
import { ContextItem } from "#core/assistant/context.ts";
import { MessageBlock, MessageView } from "#core/assistant/conversation.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { findArtifact } from "#data/artifact/records.ts";
import {
  findConversation,
  findLatestConversation,
  insertConversation,
  queryConversations,
  queryRecentConversations,
  removeAllConversations,
  removeConversation,
  removeProjectConversations,
} from "#data/assistant/conversations.ts";
import {
  appendMessage,
  findMessage,
  listMessages,
  type MessageRecord,
  updateMessage,
} from "#data/assistant/messages.ts";
import { findReportOfMessage } from "#data/assistant/research-reports.ts";
import { transaction } from "#data/base/database.ts";
import { wrapCommands } from "../../host/command-host.ts";
import type { ChatNeeds, ChatService } from "./service.ts";

type ConversationNeeds = Pick<ChatNeeds, "core" | "signOutState" | "side"> & { chat: ChatService };

const LIST_MAX = 200;

const validEntries = <Entry>(schema: z.ZodType<Entry>, entries: readonly unknown[]) =>
  entries.flatMap((entry) => schema.safeParse(entry).data ?? []);

/** An entry that an earlier release stored and this one cannot read does not hide the rest of its message. */
function messageView({ conversationId, actions, sentBlocks, kieu, ...message }: MessageRecord): MessageView {
  return {
    ...message,
    blocks: validEntries(MessageBlock, message.blocks),
    ran: validEntries(MessageView.shape.ran.element, actions),
    context: validEntries(ContextItem, message.context),
  };
}

export function conversationCommands({ core, chat, signOutState, side = () => undefined }: ConversationNeeds) {
  const { db } = core.store;

  const liveCallId = (conversationId: number) =>
    chat.liveCallId(conversationId) ?? side()?.liveCallId(conversationId) ?? null;
  const stop = (callId: string) => chat.stop(callId) || (side()?.stop(callId) ?? false);

  function stopConversation(id: number) {
    const callId = liveCallId(id);
    if (callId) stop(callId);
  }

  function withReport(message: MessageView): MessageView {
    const report = findReportOfMessage(db(), message.id);
    return report ? { ...message, report: { id: report.projectId, researchId: report.id } } : message;
  }

  /** Proposals live in memory: one from before the last start waits no longer, whatever its block says. */
  function expireDeckEdits(message: MessageView): MessageView {
    const blocks = message.blocks.map((block) =>
      block.kind === "deck_edit" && block.trangThai === "cho" && !side()?.waiting(block.deXuat)
        ? { ...block, trangThai: "het_han" as const }
        : block,
    );
    return { ...message, blocks };
  }

  function afterDeleting<Deleted>(deleted: Deleted, changed = true) {
    side()?.prune();
    if (changed) core.emit("conversation");
    return { deleted };
  }

  return wrapCommands({
    listConversations: (filters) => ({ rows: queryConversations(db(), { ...filters, limit: LIST_MAX }) }),
    listRecentConversations: ({ limit }) => ({ rows: queryRecentConversations(db(), limit) }),
    latestConversation: ({ projectId }) => ({ conversation: findLatestConversation(db(), projectId) }),
    getConversation: ({ id }) => {
      const conversation = findConversation(db(), id);
      if (!conversation) throw new CodedError("CONVERSATION_NOT_FOUND");
      const messages = listMessages(db(), id).map(messageView).map(expireDeckEdits).map(withReport);
      return { conversation, messages, liveCallId: liveCallId(id) };
    },
    sendMessage: chat.send,
    stopMessage: ({ callId }) => ({ stopped: stop(callId) }),
    markCardRun: ({ messageId, block }) => {
      const message = findMessage(db(), messageId);
      if (message?.role !== "assistant") throw new CodedError("CONVERSATION_NOT_FOUND");
      const { blocks, ran } = messageView(message);
      if (blocks[block]?.kind !== "card") throw new CodedError("INVALID_INPUT", { field: "block" });
      const at = core.clock().toISOString();
      updateMessage(db(), messageId, { actions: [...ran.filter((run) => run.block !== block), { block, at }] });
      core.emit("conversation");
      return { at };
    },
    noteJobInChat: ({ conversationId: wanted, text, route, ...work }) => {
      if (signOutState.running) throw new CodedError("SIGN_OUT_RUNNING");
      const { projectId } = work;
      const artifact = findArtifact(db(), work.artifactId);
      if (artifact?.projectId !== projectId || artifact.kind !== work.loai || artifact.lastJob?.jobId !== work.jobId)
        throw new CodedError("ARTIFACT_NOT_FOUND");
      const given = wanted === null ? null : findConversation(db(), wanted);
      const fits = given !== null && (given.projectId === null || given.projectId === projectId);
      const at = core.clock();
      const noted = transaction(db(), () => {
        const conversationId = (fits ? given : insertConversation(db(), { projectId }, at)).id;
        appendMessage(db(), { conversationId, role: "command", text, route }, at);
        appendMessage(db(), { conversationId, role: "assistant", blocks: [{ kind: "work", ...work }] }, at);
        return { conversationId };
      });
      core.emit("conversation");
      return noted;
    },
    deleteConversations: ({ projectId }) => {
      for (const { id } of queryConversations(db(), { projectId })) stopConversation(id);
      return afterDeleting(removeProjectConversations(db(), projectId));
    },
    deleteConversation: ({ id }) => {
      stopConversation(id);
      const deleted = removeConversation(db(), id);
      return afterDeleting(deleted, deleted);
    },
    deleteAllConversations: async () => {
      await Promise.all([chat.stopAll(), side()?.stopAll()]);
      return afterDeleting(removeAllConversations(db()));
    },
  });
}
