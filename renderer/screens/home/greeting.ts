/** How the home screen addresses the teacher. */
import type { Honorific } from "#core/app/session.ts";
import { honorificWords } from "../../shell/formats.ts";

/** The longest greeting line, in UTF-16 units. */
export const greetingLimit = 34;
export const recentProjectsOnHome = 3;

/** By code point, as `initials` does. */
export function capitaliseFirst(text: string) {
  const [first = ""] = text;
  return first.toUpperCase() + text.slice(first.length);
}

/** Names typed all in small letters or all in capitals are put right; any other is as the teacher wants it. */
export function normaliseName(name: string | null) {
  const tidy = (name ?? "").trim().replace(/\s+/g, " ");
  if (tidy === "") return null;
  if (tidy !== tidy.toLowerCase() && tidy !== tidy.toUpperCase()) return tidy;
  return tidy.toLowerCase().split(" ").map(capitaliseFirst).join(" ");
}

/** `subject`: a sentence can begin with it: "thầy An cần soạn gì?". A bare name would sound rude there. */
export function greetingName(name: string | null, honorific: Honorific | null) {
  const full = normaliseName(name);
  if (full === null) return { text: "thầy cô", subject: true };
  if (honorific === null) return { text: full, subject: false };
  return { text: `${honorificWords[honorific]} ${full.split(" ").at(-1)}`, subject: true };
}

export const timeOfDayWords = { morning: "sáng", noon: "trưa", afternoon: "chiều", evening: "tối" };

/** On the machine's own clock. */
export function timeOfDay(date: Date): keyof typeof timeOfDayWords {
  const hour = date.getHours();
  if (hour >= 5 && hour < 11) return "morning";
  if (hour === 11 || hour === 12) return "noon";
  return hour >= 13 && hour < 18 ? "afternoon" : "evening";
}
