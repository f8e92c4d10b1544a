/** Whether the composer can send, and what it says when it cannot. */
import { lacksAiSource } from "../../shell/ai-lock.tsx";
import { appMessages } from "../../texts/app-messages.ts";
import type { AssistantState } from "../state/state.ts";

type Source = Pick<AssistantState, "session" | "usage">;

const LOCKS = {
  /** The banner over the screen says so, and leads to the choice. */
  no_source: { locked: true, tone: "info", text: null },
  offline: { locked: true, tone: "info", text: appMessages.assistantOffline },
  budget_block: { locked: true, tone: "warning", text: appMessages.budgetExceeded },
  budget_warn: { locked: false, tone: "warning", text: appMessages.budgetOverWarn },
} as const;

/** A tool on this machine needs neither the backend nor its budget. */
function lockReason({ session, usage }: Source): keyof typeof LOCKS | null {
  if (session.aiSource !== "server") return null;
  if (lacksAiSource(session)) return "no_source";
  if (!session.online) return "offline";
  if (usage?.usage?.level !== "over") return null;
  return usage.usage.enforcement === "block" ? "budget_block" : "budget_warn";
}

export function composerLock(source: Source) {
  const reason = lockReason(source);
  return reason && { reason, ...LOCKS[reason] };
}
export type ComposerLock = ReturnType<typeof composerLock>;
