/** The list of past conversations, and the button that opens it. */
import { useRef, useState } from "react";
import { useAssistant } from "../../assistant/store.ts";
import { IconButton } from "../../kit/IconButton.tsx";
import { lazyScreen } from "../../shell/lazy-screen.tsx";

const ConversationHistory = lazyScreen(
  async () => (await import("../../assistant/conversation/ConversationHistory.tsx")).ConversationHistory,
);

/** `view` is null while the history is closed. */
export function useHistoryView() {
  const [isOpen, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const requestFocus = useAssistant((store) => store.requestFocus);

  function onClose(opened: boolean) {
    setOpen(false);
    if (opened) requestFocus();
    else opener.current?.focus();
  }

  return {
    button: (
      <IconButton
        ref={opener}
        icon="history"
        label="Lịch sử trò chuyện"
        aria-pressed={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
    ),
    view: isOpen ? <ConversationHistory onClose={onClose} /> : null,
    close: () => setOpen(false),
  };
}
