/** The chat over the whole page brings markdown and formulas with it, so it is read only when one is about to begin. */
import { useEffect } from "react";
import { useAssistant } from "../../assistant/store.ts";
import { lazyScreen } from "../../shell/lazy-screen.tsx";

export const HomeChat = lazyScreen(async () => (await import("./HomeChat.tsx")).HomeChat);

/** Reads it while the teacher types the first question, so that the page is not blank after Enter. */
export function usePrepareChat() {
  const isTyping = useAssistant(({ draft }) => draft !== "");
  useEffect(() => {
    // A failure is met again, and told, when the chat is shown.
    if (isTyping) HomeChat.prepare().catch(() => {});
  }, [isTyping]);
}
