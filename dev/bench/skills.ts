/** How the tolerant JSON reader grows with the answer. */
import { readJsonTolerant } from "#main/ai/skills/tolerant-json.ts";
import type { Row } from "./row.ts";

const SLIDE = String.raw`{"html": "<p class="lx-van">Ta có \(\frac{1}{2} \times \sqrt{x}\)</p>", "js": "/\d+/.test(s)"}`;

const characters = (slides: number) => (slides * (SLIDE.length + ",\n".length)).toLocaleString("en");

/** Needs every repair of the text: prose before it, single backslashes, bare quotes, no closing brackets. */
function readBroken(slides: number) {
  const answer = `Đây là kết quả:\n{"slides": [${Array(slides).fill(SLIDE).join(",\n")}`;
  return () => readJsonTolerant(answer, { quotes: "repair" });
}

/**
 * From 65,000 characters on V8 gives every copy of a text memory pages of its own, and a character costs two to three
 * times as much. The first row lies below that step and the third above it: they show the reader's own growth. The
 * second crosses it.
 */
export const skills: Row[] = [50, 100, 1000].map((slides) => ({
  name: `tolerant reader: a broken answer of ${characters(slides * 10)} characters, against one of ${characters(slides)}`,
  aim: 15,
  ours: readBroken(slides * 10),
  baseline: readBroken(slides),
}));
