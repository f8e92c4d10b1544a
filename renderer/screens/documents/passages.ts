/** How the passages that a search found are named, weighed and shown in short. */
import { utf8Length } from "#core/base/byte-size.ts";
import { sum } from "#core/base/lists.ts";
import { PATH_SEPARATOR } from "#core/documents/chunk.ts";
import { stripCitationMarkers } from "#core/documents/citation-markers.ts";
import { labelKey } from "#core/documents/label-key.ts";
import type { Passage, PassageReason, RetrievalResult } from "#core/documents/retrieval.ts";
import { shortLine } from "./blocks.ts";

const EXCERPT_MAX = 280;

/** The path, and behind it the label unless the path says as much already. */
export function passagePathLabel({ path, label }: Pick<Passage, "path" | "label">) {
  if (!label || path.endsWith(label)) return path;
  const pieces = path.split(PATH_SEPARATOR).map(labelKey);
  const isInPath = (key: string) =>
    pieces.some((piece) => piece === key || piece.startsWith(`${key} `) || piece.startsWith(`${key}.`));
  const keys = labelKey(label).match(/[a-z]+ [\da-z.-]+/g);
  return keys?.every(isInPath) ? path : [path, label].filter(Boolean).join(" · ");
}

/** Never 0 for something that is sent. */
export function contextSizeKb({ header, passages }: Pick<RetrievalResult, "header" | "passages">) {
  if (passages.length === 0) return 0;
  const texts = [...header.flatMap(({ name, outline }) => [name, ...outline]), ...passages.map(({ text }) => text)];
  return Math.max(1, Math.round(sum(texts.map(utf8Length)) / 1024));
}

/** What is drawn in around a hit has the hit's score. */
const HIT_RANKS: Partial<Record<PassageReason, number>> = { label: 2, anchor: 2, fts: 1 };
const rankOf = ({ why }: Pick<Passage, "why">) => HIT_RANKS[why] ?? 0;

/** By score; at an equal one what the question named, then what holds its words, then their context. */
export const bestFirst = <Found extends Pick<Passage, "score" | "why">>(passages: readonly Found[]) =>
  passages.toSorted((a, b) => b.score - a.score || rankOf(b) - rankOf(a));

export const sourceExcerpt = ({ text }: Pick<Passage, "text">, hasFormulas: boolean) =>
  shortLine(stripCitationMarkers(text), EXCERPT_MAX, hasFormulas);
