/** Typesets the formulas in a slide's HTML. Each keeps its TeX beside it, so that an edit gives TeX back, never markup. */
import { dashToComma } from "#core/base/plain-text.ts";
import { TEX_OPTIONS, typeset } from "#render/typeset.ts";
import { escapeHtml } from "../../export/html.ts";

const NAMED_ENTITIES: Record<string, string> = { lt: "<", gt: ">", amp: "&", quot: '"', apos: "'", nbsp: "\u00a0" };
const LAST_CODE_POINT = 0x10ffff;

export const decodeHtmlEntities = (text: string) =>
  text.replace(/&(?:(lt|gt|amp|quot|apos|nbsp)|#(\d+)|#x([\da-f]+));/gi, (written, name, decimal, hex) => {
    if (name) return NAMED_ENTITIES[name.toLowerCase()]!;
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
    return code >= 1 && code <= LAST_CODE_POINT ? String.fromCodePoint(code) : written;
  });

function formulaHtml(tex: string, display: boolean) {
  try {
    return dashToComma(typeset(tex, display, { ...TEX_OPTIONS, throwOnError: false }));
  } catch {
    // The typesetter draws what it cannot read; this is for what it cannot even draw.
    return escapeHtml(tex);
  }
}

/** `written` is a formula with its two delimiters. */
function texSpan(written: string) {
  const source = decodeHtmlEntities(written);
  const html = formulaHtml(source.slice(2, -2), source.startsWith("\\["));
  return `<span class="lx-tex" data-tex="${escapeHtml(source)}">${html}</span>`;
}

const CLOSERS: Record<string, string> = { "\\(": "\\)", "\\[": "\\]" };

const AFTER_MARKED_WORD = /<\/(?:b|strong|i|em|u|mark|span|code|sub|sup)>$/i;

/** For the text between two tags. After a marked word it goes on with that word's line. */
function texSpans(source: string, from: number, to?: number) {
  const word = AFTER_MARKED_WORD.test(source.slice(Math.max(0, from - "</strong>".length), from)) ? "x" : "";
  const text = dashToComma(word + source.slice(from, to)).slice(word.length);
  const unclosed = new Set<string>();
  let [html, copied] = ["", 0];
  for (const { 0: opener, index } of text.matchAll(/\\[([]/g)) {
    if (index < copied || unclosed.has(opener)) continue;
    const closer = text.indexOf(CLOSERS[opener]!, index + 2);
    if (closer < 0) unclosed.add(opener);
    if (closer <= index + 2) continue;
    html += text.slice(copied, index) + texSpan(text.slice(index, closer + 2));
    copied = closer + 2;
  }
  return html + text.slice(copied);
}

const TAG_NAME = /<\/?[a-z][^ \n\t\r\f/>]*/iy;
const SEPARATORS = /[ \n\t\r\f/]*/y;
/** A name, and with a value everything up to the value's quote or its end. */
const ATTRIBUTE = /[^>][^ \n\t\r\f/>=]*(?:[ \n\t\r\f]*=[ \n\t\r\f]*(?:(["'])|[^ \n\t\r\f>]*))?/y;

function matchAt(pattern: RegExp, text: string, at: number) {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

/** Where the tag that begins at `start` has ended, as a browser reads it. */
function scanTag(html: string, start: number): number | "not a tag" | "end of text" {
  const name = matchAt(TAG_NAME, html, start);
  if (!name) return "not a tag";
  let at = start + name[0].length;
  for (;;) {
    at += matchAt(SEPARATORS, html, at)![0].length;
    if (html[at] === ">") return at + 1;
    const attribute = matchAt(ATTRIBUTE, html, at);
    if (!attribute) return "end of text";
    const [head, quote] = attribute;
    at = quote ? html.indexOf(quote, at + head.length) + 1 : at + head.length;
    if (at === 0) return "end of text";
  }
}

const COMMENT = /<!--(?:-?>|.*?--!?>)/sy;

/** Tags and comments are copied as they are, so no formula is set inside an attribute. */
export function slideHtmlWithTex(html: string) {
  let [result, copied] = ["", 0];
  let commentsEnd = true;
  for (let at = html.indexOf("<"); at >= 0; at = html.indexOf("<", Math.max(at + 1, copied))) {
    let end = scanTag(html, at);
    if (commentsEnd && html.startsWith("<!--", at)) {
      const comment = matchAt(COMMENT, html, at);
      if (comment) end = at + comment[0].length;
      else commentsEnd = false;
    }
    if (end === "end of text") break;
    if (end === "not a tag") continue;
    result += texSpans(html, copied, at) + html.slice(at, end);
    copied = end;
  }
  return result + texSpans(html, copied);
}
