/** The assistant around a screen under test. */
import type { ReactNode } from "react";
import { AssistantProvider } from "../assistant/AssistantProvider.tsx";
import type { AssistantInputs } from "../assistant/state/assistant.ts";
import { fakeSession } from "./fake-projects.ts";

export const fakeAssistantInputs: AssistantInputs = {
  session: fakeSession,
  usage: null,
  settings: { assistantAutoContext: true, assistantPanelOpen: false },
  onPanelChange() {},
};

/** For `render(…, { wrapper: WithAssistant })`. A project's screen makes it ask `latestConversation`. */
export const WithAssistant = ({ children, ...inputs }: Partial<AssistantInputs> & { children: ReactNode }) => (
  <AssistantProvider {...fakeAssistantInputs} {...inputs}>
    {children}
  </AssistantProvider>
);
