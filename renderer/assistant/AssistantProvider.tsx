import type { ReactNode } from "react";
import type { Session, UsageView } from "#core/app/session.ts";
import type { SettingsView } from "#core/app/settings.ts";

/** Holds the assistant's state for as long as the workspace is open. */
export const AssistantProvider = ({
  children,
}: {
  session: Session;
  usage: UsageView | null;
  settings: SettingsView;
  /** The panel beside a document was opened or closed. */
  onPanelChange: (open: boolean) => void;
  children: ReactNode;
}) => children;
