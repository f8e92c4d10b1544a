import { expect, test } from "vitest";
import { checkDeck2Css, repairDeckCss } from "./css.ts";

test.each([
  [
    "keeps what the kit allows",
    "@import 'a'; /* } */ @font-face{src:x} .lx-the{color:red} .a { font-size:2px; color:var(--lx-chu); --lx-bo:0 }",
    ".a{ color:var(--lx-chu)}",
  ],
  [
    "looks into groups",
    "@media print{.lx-slide{font:x;font-family:y} .lx-slide-a{top:0}} @supports (a:b){.b{background:URL(x)}}",
    "@media print{.lx-slide{font-family:y}}",
  ],
  ["drops motion, whoever's", "@-webkit-keyframes a{to{top:0}}.a{top:0}", ".a{top:0}"],
  ["gives up on an open brace", ".a{top:0}@media print{.b{top:0}", ""],
  ["gives up on a fault that it cannot cut out", ".a{transition:font-size 1s}", ""],
  ["gives up on a long sheet", ".a{top:0}".repeat(445), ""],
])("the repair of a kit stylesheet %s", (_, css, repaired) => expect(repairDeckCss(css)).toBe(repaired));

test("comments hide the kit's names from the check, but no address", () => {
  expect(checkDeck2Css("/* .lx-the font-size http */ .lx-slide[data-nen]{--lx-bo :0}")).toEqual([
    "CSS có địa chỉ http, không được dùng",
    "CSS của bộ đặt lại biến --lx- của app",
  ]);
});
