/*
 * Turns small Office formulas into TeX and compares each with an exact string. The helpers build
 * the XML from the inside out: `run` wraps text, `tag` names an element, and `el` joins settings
 * and parts, which may themselves be elements. Each expected string is also rendered by KaTeX, so
 * that a row cannot pass with TeX that matches but does not parse.
 */
import katex from "katex";
import { expect, test } from "vitest";
import { equationText } from "./equation.ts";
import { parseXml } from "./xml.ts";

/**
 * Text that opens with "<" counts as finished markup and passes unchanged, which lets a part of
 * `el` be another element.
 */
const run = (text: string) => (text.startsWith("<") ? text : `<m:r><m:t>${text}</m:t></m:r>`);
/**
 * The content goes in unescaped, so an ampersand has to be written as "&amp;" in the rows.
 */
const tag = (name: string, content: string) => `<m:${name}>${content}</m:${name}>`;
/** An element with its parts, each a text or an element, and its settings. */
const el = (name: string, parts: Record<string, string | string[]>, settings: Record<string, string> = {}) =>
  tag(
    name,
    tag(
      `${name}Pr`,
      Object.entries(settings)
        .map(([key, value]) => `<m:${key} m:val="${value}"/>`)
        .join(""),
    ) +
      Object.entries(parts)
        .flatMap(([part, contents]) => [contents].flat().map((each) => tag(part, run(each))))
        .join(""),
  );
const half = el("f", { num: "1", den: "2" });

// In "[0;1)" the closing sign is not set and falls back to ")", while the empty `endChr` of the
// brace row is a setting of its own and becomes "\right.".
test.each([
  [half, String.raw`\frac{1}{2}`],
  [el("sSup", { e: "𝑥", sup: "2" }), "x^{2}"],
  [el("sSubSup", { e: "y", sub: "x", sup: "''" }), "y_{x}''"],
  [el("sSup", { e: el("sSup", { e: "a", sup: "m" }), sup: "n" }), "{a^{m}}^{n}"],
  [el("sPre", { sub: "6", sup: "14", e: "C" }), "{}_{6}^{14}C"],
  [el("rad", { deg: "", e: "x" }) + el("rad", { deg: "3", e: "y" }), String.raw`\sqrt{x}\sqrt[3]{y}`],
  [el("nary", { sub: "i=1", sup: "n", e: "i" }, { chr: "∑" }), String.raw`\sum_{i=1}^{n} i`],
  [el("nary", { sub: "", sup: "", e: "xdx" }), String.raw`\int xdx`],
  [el("d", { e: ["0", "1"] }, { begChr: "[", sepChr: ";" }), "[0;1)"],
  [
    el("d", { e: el("eqArr", { e: ["x&amp;=1", "[y]=2"] }) }, { begChr: "{", endChr: "" }),
    String.raw`\left\{\begin{array}{l}x=1 \\ {[}y]=2\end{array}\right.`,
  ],
  [
    el("m", { mr: [tag("e", run("a")) + tag("e", half), tag("e", run("c"))] }),
    String.raw`\begin{matrix}a & \frac{1}{2} \\ c\end{matrix}`,
  ],
  [
    el("func", { fName: el("limLow", { e: "lim", lim: "x→0" }), e: run("sin") + run("x") }),
    String.raw`\lim_{x→0} \sin x`,
  ],
  [
    el("acc", { e: "AB" }, { chr: "\u20D7" }) + el("bar", { e: "z" }, { pos: "top" }),
    String.raw`\overrightarrow{AB}\overline{z}`,
  ],
  [run("5% với {a}"), String.raw`5\%\text{ với }\{a\}`],
  [`<w:del>${run("x")}</w:del><w:ins>${el("box", { e: "y" })}</w:ins>`, "y"],
])("equation %#", (content, tex) => {
  // The rows hold bare TeX, because KaTeX takes it without the dollar signs that are added here.
  expect(equationText(parseXml(tag("oMath", content)))).toBe(`$${tex}$`);
  // With `strict: false` KaTeX takes Vietnamese letters without a warning, but still throws on a
  // syntax error.
  expect(() => katex.renderToString(tex, { strict: false })).not.toThrow();
});
