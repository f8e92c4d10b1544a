/** How the passages that a search found are named, weighed and shown in short. */
import { utf8Length } from "#core/base/byte-size.ts";
import { sum } from "#core/base/lists.ts";
import { collapseSpaces, truncateText } from "#core/base/plain-text.ts";
import { PATH_SEPARATOR } from "#core/documents/chunk.ts";
import { stripCitationMarkers } from "#core/documents/citation-markers.ts";
import { labelKey } from "#core/documents/label-key.ts";
import type { Passage, RetrievalResult } from "#core/documents/retrieval.ts";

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

export function sourceExcerpt({ text }: Pick<Passage, "text">) {
  const line = collapseSpaces(stripCitationMarkers(text));
  return line.length > EXCERPT_MAX ? `${truncateText(line, EXCERPT_MAX)}…` : line;
}
