/*
 * Creates one assistant object and shares it with the tree below through contexts, along with its
 * publish function, a focus token ref and the slot element for the chat. The object outlives
 * renders, so new props reach it through follow, and its listening starts and stops with this
 * component.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { Assistant, type AssistantInputs } from "./state/assistant.ts";
import { AssistantContext, ChatSlotContext, FocusTokenContext, ScreenContextPublisher } from "./store.ts";

/** Holds the assistant's state for as long as the workspace is open. */
export function AssistantProvider({ children, ...inputs }: AssistantInputs & { children: ReactNode }) {
  const [assistant] = useState(() => Assistant(inputs));
  const servedFocusToken = useRef(0);
  // Has no dependency list because inputs is a new object on each render. As a layout effect it
  // hands them over before the paint and before listen first runs.
  useLayoutEffect(() => assistant.follow(inputs));
  useEffect(() => assistant.listen(), [assistant]);

  const [slot, setSlot] = useState<HTMLElement | null>(null);
  const chatSlot = useMemo(() => ({ slot, setSlot }), [slot]);

  return (
    <AssistantContext value={assistant}>
      <ScreenContextPublisher value={assistant.publish}>
        <FocusTokenContext value={servedFocusToken}>
          <ChatSlotContext value={chatSlot}>{children}</ChatSlotContext>
        </FocusTokenContext>
      </ScreenContextPublisher>
    </AssistantContext>
  );
}
