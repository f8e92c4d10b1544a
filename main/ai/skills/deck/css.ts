/**
 * The rules for the stylesheet that a model writes for a deck. No stylesheet loads anything; one on the layout kit also
 * leaves the kit's classes, variables and text sizes alone.
 */
import { ifText } from "../field-repairs.ts";
import { problemList } from "../text-guard.ts";

const KIT_CSS_MAX = 4000;

/** `.lx-slide` is the one class of the kit through which a deck may scope its own rules. */
const KIT_CLASS = /\.lx-(?!slide(?![\w-]))/i;

const withoutComments = (css: string) => css.replace(/\/\*.*?\*\//gs, " ");

export const checkCssAddresses = (css: string) =>
  problemList(
    /@import/i.test(css) && "CSS có @import, không được dùng",
    /url\(/i.test(css) && "CSS có url(, không được dùng",
    /http/i.test(css) && "CSS có địa chỉ http, không được dùng",
  );

export function checkDeck2Css(css: string) {
  const rules = withoutComments(css);
  return problemList(
    ...checkCssAddresses(css),
    KIT_CLASS.test(rules) && "CSS của bộ đụng lớp lx- của app",
    /font-size/i.test(rules) && "CSS của bộ đặt cỡ chữ, không được dùng",
    /(?:^|[;{\s])--lx-[\w-]*\s*:/i.test(rules) && "CSS của bộ đặt lại biến --lx- của app",
    /(?:^|[;{\s])font\s*:/i.test(rules) && "CSS của bộ đặt phông bằng thuộc tính font, không được dùng",
    /@font-face/i.test(rules) && "CSS của bộ có @font-face, không được dùng",
    /@keyframes/i.test(rules) && "CSS của bộ có @keyframes, không được dùng",
  );
}

const BARRED_STATEMENT = /@(?:import|charset)[^;{}]*;/gi;
const BARRED_BLOCK = /^@(?:font-face|(?:-[a-z]+-)?keyframes)/i;
const GROUPING_BLOCK = /^@(?:media|supports|layer|container)/i;
const BARRED_DECLARATION = /^\s*(?:font-size|font|--lx-[\w-]*)\s*:|url\(|http/i;

/** Keeps what the kit allows. A deck does well without a stylesheet of its own, so one beyond repair is dropped. */
export const repairDeckCss = ifText((css) => {
  const kept = filterDeckCss(withoutComments(css).replace(BARRED_STATEMENT, ""))?.trim() ?? "";
  return kept.length > KIT_CSS_MAX || checkDeck2Css(kept).length > 0 ? "" : kept;
});

/** Nothing when a brace is never closed. */
function filterDeckCss(css: string): string | undefined {
  let kept = "";
  let from = 0;
  for (let open = css.indexOf("{"); open >= 0; open = css.indexOf("{", from)) {
    const close = matchingBrace(css, open);
    if (close === undefined) return undefined;
    const prelude = css.slice(from, open).trim();
    const body = filterBody(prelude, css.slice(open + 1, close));
    if (body === undefined) return undefined;
    if (body.trim() !== "") kept += `${prelude}{${body}}`;
    from = close + 1;
  }
  return kept + css.slice(from);
}

function filterBody(prelude: string, body: string) {
  if (GROUPING_BLOCK.test(prelude)) return filterDeckCss(body);
  if (BARRED_BLOCK.test(prelude) || KIT_CLASS.test(prelude)) return "";
  return body
    .split(";")
    .filter((declaration) => declaration.trim() !== "" && !BARRED_DECLARATION.test(declaration))
    .join(";");
}

function matchingBrace(css: string, open: number) {
  let depth = 0;
  for (let at = open; at < css.length; at += 1) {
    if (css[at] === "{") depth += 1;
    else if (css[at] === "}" && --depth === 0) return at;
  }
  return undefined;
}
