/** A conversation over the whole page: that of the home screen, or that of a project. */
import "./HomeChat.css";
import type { ReactNode } from "react";
import { AssistantComposer } from "../../assistant/composer/AssistantComposer.tsx";
import { ContextChips } from "../../assistant/composer/ContextChips.tsx";
import { ConversationLog } from "../../assistant/conversation/ConversationLog.tsx";
import { useHistoryView } from "../../assistant/conversation/history-view.tsx";
import { useAssistant, useAssistantActions } from "../../assistant/store.ts";
import { IconButton } from "../../kit/IconButton.tsx";

export function HomeChat({
  lead,
  composerTour,
}: {
  /** Stands at the left of the head, and holds the page's heading. */
  lead: ReactNode;
  composerTour?: string;
}) {
  const actions = useAssistantActions();
  const newConversation = useAssistant((store) => store.newConversation);
  const history = useHistoryView();

  function startAnew() {
    history.close();
    newConversation();
  }

  return (
    <section className="lx-chat" aria-label="Trợ lý Lessora, mở rộng toàn màn">
      <header>
        <div className="lx-chat__lead">{lead}</div>
        <IconButton icon="chat-new" label="Cuộc trò chuyện mới" onClick={startAnew} />
        {history.button}
      </header>
      <ContextChips />
      {history.view ?? (actions && <ConversationLog actions={actions} surface="page" />)}
      <div className="lx-chat__composer" data-tour={composerTour}>
        <AssistantComposer variant="panel" autoFocus onSend={history.close} />
      </div>
    </section>
  );
}
