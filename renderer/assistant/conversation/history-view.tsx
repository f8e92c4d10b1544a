/** The list of past conversations, and the button that opens it: in the panel, on the home page and in a full-page chat. */
import { useRef, useState } from "react";
import { IconButton } from "../../kit/IconButton.tsx";
import { lazyScreen } from "../../shell/lazy-screen.tsx";
import { useAssistant } from "../store.ts";

const ConversationHistory = lazyScreen(async () => (await import("./ConversationHistory.tsx")).ConversationHistory);

/** `view` is null while the history is closed. */
export function useHistoryView() {
  const [isOpen, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const requestFocus = useAssistant((store) => store.requestFocus);

  /** On to the composer when a conversation was opened, else back to the button. */
  function restoreChatFocus(opened: boolean) {
    if (opened) requestFocus();
    else opener.current?.focus();
  }

  function onClose(opened: boolean) {
    setOpen(false);
    restoreChatFocus(opened);
  }

  return {
    button: (
      <IconButton
        ref={opener}
        icon="history"
        label="Lịch sử trò chuyện"
        data-lx-focus="history"
        aria-pressed={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
    ),
    view: isOpen ? <ConversationHistory onClose={onClose} /> : null,
    close: () => setOpen(false),
  };
}
