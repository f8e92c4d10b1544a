import { expect, test } from "vitest";
import type { PrintBlock } from "#core/artifact/print-document.ts";
import { cell, paragraph, row, table, textToInlines } from "#render/nodes.ts";
import { type DocumentPageOptions, renderBlockHtml, renderDocumentHtml } from "./html.ts";

const page = (blocks: PrintBlock[], options: Partial<DocumentPageOptions> = {}, footer = "Mã đề 101") =>
  renderDocumentHtml(
    { kind: "lesson", code: null, footer, blocks },
    { css: "", watermark: { draft: false, school: null }, title: "Đề", pages: null, ...options },
  );
const textHtml = (text: string) => renderBlockHtml(paragraph([], ...textToInlines(text)), "..");

test.each([
  [null, ".."],
  [7, "07"],
  [123, "123"],
])("a total of %s pages prints %s", (pages, text) =>
  expect(page([paragraph([], { t: "pages" })], { pages })).toContain(`<span class="lx-doc-pages">${text}</span>`),
);

test("a table writes only the attributes and sections that it needs", () => {
  const rows = [row([cell(["a"], ["center"], 2)], ["head"]), row([cell(["b"]), cell(["c"])])];
  expect(renderBlockHtml(table(["steps"], [40, 60], 1, rows), "")).toBe(
    '<table class="lx-doc-table lx-doc-steps"><colgroup><col class="lx-doc-w40"><col class="lx-doc-w60"></colgroup>' +
      '<thead><tr class="lx-doc-head"><th colspan="2" class="lx-doc-center">a</th></tr></thead>' +
      "<tbody><tr><td>b</td><td>c</td></tr></tbody></table>",
  );
  expect(renderBlockHtml(table([], [40, 60], 0, rows), "")).not.toContain("<thead>");
});

test("a formula that cannot be read is printed as typed, and a definition stays inside its formula", () => {
  expect(textHtml(String.raw`$\ce{H2O}$`)).toContain('class="katex"');
  expect(textHtml(String.raw`$\text{tích}$`)).toContain(">tích<");
  expect(textHtml(String.raw`$$a<\frac{$$`)).toContain(String.raw`<code class="lx-doc-tex">$$a&lt;\frac{$$</code>`);
  expect(textHtml(String.raw`$\gdef\ab{1}\ab$ và $\ab$`)).toContain(String.raw`<code class="lx-doc-tex">$\ab$</code>`);
});

test("no text can leave its place", () => {
  const hostile = '"\\\r</style><script>';
  const html = page([paragraph([], hostile)], { title: hostile, watermark: { draft: true, school: hostile } }, hostile);
  expect(html).not.toContain("<script>");
  expect(html).toContain(String.raw`content: "\"\\ \3c /style>\3c script> · Trang " counter(page)`);
  expect(html.match(/lx-doc-wm-\w+/g)).toEqual(["lx-doc-wm-draft", "lx-doc-wm-school"]);
  expect(page([])).not.toContain("lx-doc-wm");
});
