/** How the tolerant JSON reader grows with the answer. */
import { readJsonTolerant } from "#main/ai/skills/tolerant-json.ts";
import type { Row } from "./row.ts";

const SLIDE = String.raw`{"html": "<p class="lx-van">Ta có \(\frac{1}{2} \times \sqrt{x}\)</p>", "js": "/\d+/.test(s)"}`;

/** Needs every repair of the text: prose before it, single backslashes, bare quotes, no closing brackets. */
function readBroken(slides: number) {
  const answer = `Đây là kết quả:\n{"slides": [${Array(slides).fill(SLIDE).join(",\n")}`;
  return () => readJsonTolerant(answer, { formulas: "tex", codeKeys: ["js"], quotes: "repair" });
}

export const skills: Row[] = [
  {
    name: "tolerant reader: a broken answer of 100 KB (the longest that a skill may write), against one of 10 KB",
    aim: 15,
    ours: readBroken(1000),
    baseline: readBroken(100),
  },
];
