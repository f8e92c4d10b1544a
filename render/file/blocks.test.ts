import { expect, test } from "vitest";
import { br, em, strong, textRun } from "../nodes.ts";
import { type FileBlock, readFileBlocks } from "./blocks.ts";
import { inlineWithMath } from "./inline.ts";

const para = (...lines: string[]): FileBlock => ({ kind: "para", lines });
const item = (depth: number, mark: string): FileBlock => ({ kind: "item", depth, mark, text: "a" });

test.each<[string, FileBlock[]]>([
  [" a \r\nb\r\rc\n## Mục ##", [para("a", "b"), para("c"), { kind: "heading", level: 2, text: "Mục" }]],
  ["@Nơi nhận: A; B\n@ghi chú: x", [{ kind: "directive", name: "recipients", text: "A; B" }, para("@ghi chú: x")]],
  ["@trang moi\n***", [{ kind: "directive", name: "break", text: "" }, { kind: "rule" }]],
  ["\t- a\n + a\n  12) a", [item(1, "-"), item(0, "-"), item(1, "12.")]],
  ["> a\n\n>b\nc", [{ kind: "quote", lines: ["a", "b"] }, para("c")]],
  [
    "a\n```js\n # b\n~~~\nc\n```\nd",
    [para("a"), { kind: "code", lines: [" # b"] }, para("c"), { kind: "code", lines: ["d"] }],
  ],
  [
    "Có $$\nx\n- y\n$$\nhết\n```math\nz\n```\n$$\n\n# C#",
    [para("Có $$ x - y $$", "hết"), para("$$z$$"), para("$$"), { kind: "heading", level: 1, text: "C#" }],
  ],
  ["$$x\n=1$$ và $$y\n=2$$\n$z$\n```math\n```", [para("$$x =1$$ và $$y =2$$", "$z$")]],
  ["| a | b |\n| c | d |", [para("| a | b |", "| c | d |")]],
  ["| $|x|$ | a \\| b |\n:-|-:\n| 1 |\nc", [{ kind: "table", rows: [["$|x|$", "a | b"], ["1"]] }, para("c")]],
])("the blocks of %j", (text, blocks) => expect(readFileBlocks(text)).toEqual(blocks));

const rowsOf = (...rows: string[]) =>
  (readFileBlocks(["|1..2|", "|-|", ...rows].join("\n"))[0] as { rows: string[][] }).rows;

test("a range becomes numbered rows whose formulas are copied down", () => {
  expect(rowsOf(`| 4…5 | =B2*B$1+$C2 | =IF(LOG10(B2)>1;"B2";'Lớp A1'!B2) | => B2 |`, "|1..600|", "|3..1|")).toEqual([
    ["1..2"],
    ["4", "=B2*B$1+$C2", `=IF(LOG10(B2)>1;"B2";'Lớp A1'!B2)`, "=> B2"],
    ["5", "=B3*B$1+$C3", `=IF(LOG10(B3)>1;"B2";'Lớp A1'!B3)`, "=> B2"],
    ["1..600"],
    ["3..1"],
  ]);
});

test("the dollar signs of neighbouring formulas are not the ends of TeX", () =>
  expect(rowsOf("| =$B2*2 | =$C2+B$2 | =C$2/$D$1 |")[1]).toEqual(["=$B2*2", "=$C2+B$2", "=C$2/$D$1"]));

test.each([
  ["**a _b_** *c* __d__", [strong("a ", em("b")), textRun(" "), em("c"), textRun(" "), strong("d")]],
  ["a<br>`<br>`", [textRun("a"), br, textRun("<br>")]],
  ["so_thu_tu 2 * 3 * 4", [textRun("so_thu_tu 2 * 3 * 4")]],
  ["`*a*`[b](c)[d](d)", [textRun("*a*"), textRun("b (c)"), textRun("d")]],
  ["**$a*b_1$**\ue0000\ue001", [strong({ t: "math", tex: "a*b_1" }), textRun("0")]],
])("the nodes of %j", (text, nodes) => expect(inlineWithMath(text)).toEqual(nodes));
