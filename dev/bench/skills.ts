/** How the tolerant JSON reader grows with the answer. */
import { readJsonTolerant } from "#main/ai/skills/tolerant-json.ts";
import type { Row } from "./row.ts";

const SLIDE = String.raw`{"html": "<p class="lx-van">Ta có \(\frac{1}{2} \times \sqrt{x}\)</p>", "js": "/\d+/.test(s)"}`;

/** Needs every repair of the text: prose before it, single backslashes, bare quotes, no closing brackets. */
function readBroken(slides: number) {
  const answer = `Đây là kết quả:\n{"slides": [${Array(slides).fill(SLIDE).join(",\n")}`;
  return () => readJsonTolerant(answer, { formulas: "tex", codeKeys: ["js"], quotes: "repair" });
}

/**
 * Both answers stay under 65,000 characters. From there on V8 gives every copy of a text memory pages of its own, and a
 * character costs two to three times as much: a step of the allocator, which would pass for growth of the reader.
 */
export const skills: Row[] = [
  {
    name: "tolerant reader: a broken answer of 48,000 characters, against one of 4,800",
    aim: 15,
    ours: readBroken(500),
    baseline: readBroken(50),
  },
];
