/** What the frame tells the teacher above every screen, or once a month. */
import type { Session, UsageView } from "#core/app/session.ts";
import { appMessages } from "../texts/app-messages.ts";
import { dateTimeLabel } from "../texts/dates.ts";

export function offlineBannerText({ online, offlineSince }: Pick<Session, "online" | "offlineSince">) {
  if (online) return null;
  const since = offlineSince === null ? "" : ` từ ${dateTimeLabel(offlineSince)}`;
  return `Mất mạng${since}. Trợ lý cần mạng để trả lời, việc trên máy vẫn làm được.`;
}

/** Has a new key for each month and each level, for `showOnce`. */
export function budgetAlert(view: UsageView | null) {
  const usage = view?.usage;
  if (!usage || usage.budget === null || usage.level === "ok") return null;
  const key = `lessora.budgetAlert.${usage.monthStart}.${usage.level}`;
  if (usage.level === "near") return { key, text: appMessages.budgetNear };
  return { key, text: usage.enforcement === "block" ? appMessages.budgetExceeded : appMessages.budgetOverWarn };
}

/** True the first time on this machine, and always where the page cannot remember. */
export function showOnce(key: string) {
  try {
    if (localStorage.getItem(key) !== null) return false;
    localStorage.setItem(key, "1");
  } catch {
    // Shown too often is better than never.
  }
  return true;
}
