/** How the home screen addresses the teacher. */
import type { Honorific } from "#core/app/session.ts";
import { honorificWords } from "../../texts/formats.ts";

/** The longest greeting line, in UTF-16 units. */
const greetingLimit = 34;
const ANY_TEACHER = "thầy cô";

/** By code point, as `initials` does. */
function capitaliseFirst(text: string) {
  const [first = ""] = text;
  return first.toUpperCase() + text.slice(first.length);
}

/** Names typed all in small letters or all in capitals are put right; any other is as the teacher wants it. */
function normaliseName(name: string | null) {
  const tidy = (name ?? "").trim().replace(/\s+/g, " ");
  if (tidy === "") return null;
  if (tidy !== tidy.toLowerCase() && tidy !== tidy.toUpperCase()) return tidy;
  return tidy.toLowerCase().split(" ").map(capitaliseFirst).join(" ");
}

/** `subject`: a sentence can begin with it: "thầy An cần soạn gì?". A bare name would sound rude there. */
export function greetingName(name: string | null, honorific: Honorific | null) {
  const full = normaliseName(name);
  if (full === null) return { text: ANY_TEACHER, subject: true };
  if (honorific === null) return { text: full, subject: false };
  return { text: `${honorificWords[honorific]} ${full.split(" ").at(-1)}`, subject: true };
}

const timeOfDayWords = { morning: "sáng", noon: "trưa", afternoon: "chiều", evening: "tối" };

/** On the machine's own clock. */
export function timeOfDay(date: Date): keyof typeof timeOfDayWords {
  const hour = date.getHours();
  if (hour >= 5 && hour < 11) return "morning";
  if (hour === 11 || hour === 12) return "noon";
  return hour >= 13 && hour < 18 ? "afternoon" : "evening";
}

/** One of the lines that fit, chosen by `random`, which gives a number from 0 to 1. */
export function Greeting(name: string | null, honorific: Honorific | null, date: Date, random: () => number) {
  const { text, subject } = greetingName(name, honorific);
  const plain = `Xin chào, ${text}`;
  const lines = [
    plain,
    `Chào buổi ${timeOfDayWords[timeOfDay(date)]}, ${text}`,
    `Chúc ${text} một ngày tốt lành`,
    ...(text === ANY_TEACHER ? [] : [`Rất vui được gặp lại ${text}`]),
    ...(subject
      ? [
          `${capitaliseFirst(text)} cần soạn nội dung gì?`,
          `Hôm nay ${text} cần soạn gì?`,
          `Lessora sẵn sàng hỗ trợ ${text}`,
        ]
      : []),
  ].filter((line) => line.length <= greetingLimit);
  return lines[Math.min(lines.length - 1, Math.floor(random() * lines.length))] ?? plain;
}
