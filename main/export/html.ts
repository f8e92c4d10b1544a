/** Turns a printable document into one A4 page of HTML that carries all it needs and may load nothing else. */
import type { PrintBlock, PrintDocument, PrintInline, PrintRow, Watermark } from "#core/artifact/print-document.ts";
import { dashToComma } from "#core/base/plain-text.ts";
import { FILE_PAGE, fitBlock, PAPER_PAGE, schoolMarkSize } from "#render/fit.ts";
import { classList, DRAFT_MARK, optionsClassList, svgDataUrl } from "#render/markup.ts";
import type { PrintTable } from "#render/nodes.ts";
import { typesetInText } from "#render/typeset.ts";

export interface DocumentPageOptions {
  /** The stylesheet with its fonts: `printCss` of the print assets. */
  css: string;
  watermark: Watermark;
  title: string;
  /** The total that the page prints of itself; null while it is unknown. */
  pages: number | null;
  /** Set as an administrative document: other margins, and the page number at the top. */
  file?: true;
}

const DOCUMENT_CSP = "default-src 'none'; style-src 'unsafe-inline'; font-src data:; img-src data:";

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" };

export const escapeHtml = (text: string) => dashToComma(text).replace(/[&<>"']/g, (sign) => ENTITIES[sign]!);

/** A CSS string that can end neither itself nor the style element. CSS also ends a line at a return or a form feed. */
const cssQuoted = (text: string) =>
  `"${dashToComma(text)
    .replace(/[\\"]/g, "\\$&")
    .replaceAll("<", "\\3c ")
    .replace(/[\n\r\f]/g, " ")}"`;

const classAttribute = (classes: string) => (classes ? ` class="${classes}"` : "");
const scaleAttribute = (scale?: number) => (scale ? ` style="zoom:${scale}"` : "");

/** A formula that cannot be read is printed as it was typed, so that the teacher sees what to mend. */
function formulaHtml(tex: string, display: boolean) {
  try {
    return dashToComma(typesetInText(tex, display));
  } catch {
    const fence = display ? "$$" : "$";
    return `<code class="lx-doc-tex">${fence}${escapeHtml(tex)}${fence}</code>`;
  }
}

function renderInlineHtml(inline: PrintInline, totalText: string): string {
  switch (inline.t) {
    case "text":
      return escapeHtml(inline.s);
    case "math": {
      const html = formulaHtml(inline.tex, inline.display === true);
      return inline.scale ? `<span${scaleAttribute(inline.scale)}>${html}</span>` : html;
    }
    case "strong":
    case "em":
      return `<${inline.t}>${contentHtml(inline.c, totalText)}</${inline.t}>`;
    case "br":
      return "<br>";
    case "dots":
      return `<span class="lx-doc-dots">${".".repeat(inline.n)}</span>`;
    case "pages":
      return `<span class="lx-doc-pages">${totalText}</span>`;
  }
}

const contentHtml = (content: PrintInline[], totalText: string) =>
  content.map((inline) => renderInlineHtml(inline, totalText)).join("");

function rowHtml(row: PrintRow, tag: "th" | "td", totalText: string) {
  const cells = row.cells.map(({ cls, span, c }) => {
    const attributes = (span > 1 ? ` colspan="${span}"` : "") + classAttribute(classList(cls));
    return `<${tag}${attributes}>${contentHtml(c, totalText)}</${tag}>`;
  });
  return `<tr${classAttribute(classList(row.cls))}>${cells.join("")}</tr>`;
}

function tableHtml({ cls, widths, head, rows, scale }: PrintTable, totalText: string) {
  const rowsHtml = (some: PrintRow[], tag: "th" | "td") => some.map((row) => rowHtml(row, tag, totalText)).join("");
  const headHtml = rowsHtml(rows.slice(0, head), "th");
  return [
    `<table class="${classList(cls, "lx-doc-table")}"${scaleAttribute(scale)}>`,
    `<colgroup>${widths.map((width) => `<col class="lx-doc-w${width}">`).join("")}</colgroup>`,
    headHtml && `<thead>${headHtml}</thead>`,
    `<tbody>${rowsHtml(rows.slice(head), "td")}</tbody></table>`,
  ].join("");
}

export function renderBlockHtml(block: PrintBlock, totalText: string) {
  switch (block.t) {
    case "p":
      return `<p class="${classList(block.cls, "lx-doc-p")}">${contentHtml(block.c, totalText)}</p>`;
    case "table":
      return tableHtml(block, totalText);
    case "options": {
      const items = block.items.map((item) => `<div class="lx-doc-option">${contentHtml(item, totalText)}</div>`);
      return `<div class="${optionsClassList(block.cols)}">${items.join("")}</div>`;
    }
    case "figure": {
      const { alt, w, h, svg } = block;
      return `<p class="lx-doc-figure"><img alt="${escapeHtml(alt)}" width="${w}" height="${h}" src="${svgDataUrl(svg)}"></p>`;
    }
    case "rule":
    case "break":
      return `<div class="lx-doc-${block.t}"></div>`;
  }
}

const FILE_PAGE_RULE = `@page {
  size: A4;
  margin: 20mm 15mm 20mm 30mm;
  @top-center { content: counter(page); font: 13pt "Times New Roman", "Noto Serif", serif; }
}
@page :first { @top-center { content: none; } }`;

const pageRule = (footer: string) => `@page {
  size: A4;
  margin: 16mm 18mm 18mm 18mm;
  @bottom-center {
    content: ${cssQuoted(`${footer} · Trang `)} counter(page) "/" counter(pages);
    font: 9pt "Noto Serif", "Times New Roman", serif;
  }
}`;

const marksHtml = ({ draft, school }: Watermark) =>
  (draft ? `<div class="lx-doc-wm lx-doc-wm-draft">${DRAFT_MARK}</div>` : "") +
  (school === null
    ? ""
    : `<div class="lx-doc-wm lx-doc-wm-school" style="font-size:${schoolMarkSize(school)}pt">${escapeHtml(school)}</div>`);

export function renderDocumentHtml(document: PrintDocument, options: DocumentPageOptions) {
  const { css, watermark, title, pages, file } = options;
  const totalText = pages === null ? ".." : String(pages).padStart(2, "0");
  return [
    '<!doctype html><html lang="vi"><head><meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${DOCUMENT_CSP}">`,
    `<title>${escapeHtml(title)}</title>`,
    `<style>${css}\n${file ? FILE_PAGE_RULE : pageRule(document.footer)}</style></head>`,
    `<body class="${file ? "lx-doc lx-doc-file" : "lx-doc"}">`,
    marksHtml(watermark),
    ...document.blocks.map((block) => renderBlockHtml(fitBlock(block, file ? FILE_PAGE : PAPER_PAGE), totalText)),
    "</body></html>",
  ].join("");
}
