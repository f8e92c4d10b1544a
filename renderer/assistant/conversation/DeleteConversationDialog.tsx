import { useState } from "react";
import type { ConversationRow } from "#core/assistant/conversation.ts";
import { ConfirmDialog } from "../../kit/ConfirmDialog.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { useAssistant } from "../store.ts";

export type Chat = Pick<ConversationRow, "id" | "projectId" | "title">;

export const chatTitle = ({ title }: Pick<Chat, "title">) => title.trim() || "Cuộc trò chuyện";

export function DeleteConversationDialog({
  chat,
  onDone,
  onCancel,
}: {
  chat: Chat;
  onDone: () => void;
  onCancel: () => void;
}) {
  const assistant = useAssistant();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function confirm() {
    setBusy(true);
    setError(null);
    const reply = await callCommand("deleteConversation", { id: chat.id });
    setBusy(false);
    if (!reply.ok) return setError(errorMessage(reply.code, reply));
    if (assistant.detail?.conversation.id === chat.id) assistant.showConversation(chat.projectId, null);
    onDone();
  }

  return (
    <ConfirmDialog
      title="Xoá đoạn chat"
      message={`Xoá "${chatTitle(chat)}" cùng mọi tin nhắn trong đó? Không thể hoàn tác.`}
      confirmLabel="Xoá"
      tone="danger"
      busy={busy}
      error={error}
      onConfirm={confirm}
      onCancel={onCancel}
    />
  );
}
