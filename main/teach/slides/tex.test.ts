import { expect, test } from "vitest";
import { decodeHtmlEntities, slideHtmlWithTex } from "./tex.ts";

const formulasOf = (html: string) =>
  [...slideHtmlWithTex(html).matchAll(/class="lx-tex" data-tex="([^"]*)"/g)].map(([, tex]) => decodeHtmlEntities(tex!));

test.each([
  ["both kinds", String.raw`<p>\(a\) và \[b\]</p>`, [String.raw`\(a\)`, String.raw`\[b\]`]],
  ["entities", String.raw`\(a &LT; b&#x27;&amp;lt;&#0;\)`, [String.raw`\(a < b'&lt;&#0;\)`]],
  ["a bare < before it", String.raw`1 < 2 \(a\)`, [String.raw`\(a\)`]],
  ["an empty span", String.raw`\(\) \(a\)`, [String.raw`\(a\)`]],
  ["an unclosed kind", String.raw`\(a \[b\] \(c`, [String.raw`\[b\]`]],
  ["an opener inside a formula", String.raw`\[a \( b\] c\)`, [String.raw`\[a \( b\]`]],
  ["attributes", String.raw`<p a = '>\(a\)' b="\(b\)" c=\(c\) =x>\(d\)`, [String.raw`\(d\)`]],
  ["comments", String.raw`<!-- > \(a\) --!><!-->\(b\)<!-- \(c\)`, [String.raw`\(b\)`, String.raw`\(c\)`]],
  ["a tag that never ends", String.raw`<p title="\(a\)>`, [String.raw`\(a\)`]],
  ["a span across tags", String.raw`<b>\(a</b>\)`, []],
])("formulas: %s", (_, html, formulas) => expect(formulasOf(html)).toEqual(formulas));

test("what cannot be typeset is drawn as an error, and dashes become commas outside tags", () => {
  expect(slideHtmlWithTex(String.raw`\(\frac{\)`)).toContain("katex-error");
  expect(slideHtmlWithTex('<p title="—">một — hai</p>')).toBe('<p title="—">một, hai</p>');
});
