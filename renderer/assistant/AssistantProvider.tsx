import { type ReactNode, useEffect, useLayoutEffect, useMemo, useReducer, useState } from "react";
import { unsentQuestion } from "../shell/unsaved-work.ts";
import { Assistant, type AssistantInputs } from "./state/assistant.ts";
import {
  AssistantContext,
  AssistantRenewal,
  ChatSlotContext,
  FocusTokenContext,
  ScreenContextPublisher,
} from "./store.ts";

/** Holds the assistant's state for as long as the workspace is open. */
export function AssistantProvider({ children, ...inputs }: AssistantInputs & { children: ReactNode }) {
  const begin = () => ({ assistant: Assistant(inputs), servedFocusToken: { current: 0 } });
  function beginBlank() {
    unsentQuestion.write(null);
    return begin();
  }
  const [{ assistant, servedFocusToken }, renew] = useReducer(beginBlank, null, begin);
  useLayoutEffect(() => assistant.follow(inputs));
  useEffect(() => assistant.listen(), [assistant]);

  const [slot, setSlot] = useState<HTMLElement | null>(null);
  const chatSlot = useMemo(() => ({ slot, setSlot }), [slot]);

  return (
    <AssistantContext value={assistant}>
      <ScreenContextPublisher value={assistant.publish}>
        <FocusTokenContext value={servedFocusToken}>
          <ChatSlotContext value={chatSlot}>
            <AssistantRenewal value={renew}>{children}</AssistantRenewal>
          </ChatSlotContext>
        </FocusTokenContext>
      </ScreenContextPublisher>
    </AssistantContext>
  );
}
