/**
 * A deck as one HTML document that loads nothing: slides, stylesheets, fonts, the runtime and each slide's script. The
 * editor, the presenter, the checker and the exports all run this same page, so what one shows the others show too.
 */
import { isBlank } from "#core/base/plain-text.ts";
import { isKieu2Look } from "#core/teach/deck-look.ts";
import type { Slide } from "#core/teach/slide.ts";
import { DRAFT_MARK } from "#render/markup.ts";
import { escapeHtml } from "../../export/html.ts";
import { deckContentSecurityPolicy } from "../../windows/deck-docs.ts";
import { deckBaseStylesheet } from "./base-stylesheet.ts";
import { fontVariablesCss } from "./fonts.ts";
import type { DeckPageOptions } from "./page-options.ts";
import type { RuntimeOptions } from "./runtime/main.ts";
import { runtimeScript } from "./runtime-script.ts";
import { slideHtmlWithTex } from "./tex.ts";
import { themeStylesheet } from "./theme-stylesheet.ts";
import { isPicture, templateBackgroundCss, themeVariablesCss } from "./theme-variables.ts";

/** No text can end the element that holds it. */
const styleElement = (css: string) => `<style>${css.replace(/<\/(style)/gi, "<\\/$1")}</style>`;
const scriptElement = (code: string) =>
  `<script>${code.replaceAll("<!--", "\\x3C!--").replace(/<\/(script)/gi, "<\\/$1")}</script>`;

const scriptJson = (value: unknown) =>
  JSON.stringify(value).replace(/[<\u2028\u2029]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`);

/** Later ones win over earlier ones. */
function stylesheets({ look, template, scale, mathCss, fontCss }: DeckPageOptions) {
  const fonts = fontVariablesCss(look, template);
  const own = look?.css ?? "";
  const theme = isKieu2Look(look)
    ? [themeStylesheet, fonts, themeVariablesCss(look.kieu2, { scale, template })]
    : [fonts];
  return [mathCss, fontCss, deckBaseStylesheet, ...theme, own, template ? templateBackgroundCss(template) : ""];
}

/** Without the slides' own HTML: the runtime puts that in, so that no stray end tag reaches beyond its slide. */
function sections({ slides, look, template, watermark }: DeckPageOptions) {
  const logo = isPicture(template?.logo) ? `<img class="lx-logo" src="${template.logo}" alt="">` : "";
  const mark = watermark ? `<div class="lx-wm">${DRAFT_MARK}</div>` : "";
  return slides.map(({ id, loai, nen, boCuc }) => {
    const attributes = { id, "data-loai": loai, ...(isKieu2Look(look) && { "data-nen": nen, "data-bo-cuc": boCuc }) };
    const written = Object.entries(attributes).map(([name, value]) => (value ? ` ${name}="${escapeHtml(value)}"` : ""));
    return `<section class="lx-slide"${written.join("")}>${logo}${mark}</section>`;
  });
}

function runtime({ slides, look, mode, start }: DeckPageOptions) {
  const motion = look?.kieu2 && { chuyen: look.kieu2.chuyen, vao: look.kieu2.vao };
  const options: RuntimeOptions = { mode, start, motion };
  const entries = slides.map(({ html }) => ({ html: slideHtmlWithTex(html) }));
  return `(() => {${runtimeScript()}\nlxRuntime.SlideRuntime(${scriptJson(options)}, ${scriptJson(entries)})})()`;
}

/** A script that hung in its check stays out of every page until a new check clears it. */
const runsScript = ({ js, kiemTra }: Slide) => !isBlank(js) && !kiemTra.treo;
const uses3d = ({ js }: Slide) => js.includes("THREE") || js.includes("LX.view3d");

/** A syntax error fails only the second of the two, and the first has then told the runtime whose it is. */
const slideScripts = ({ id, js }: Slide) => [
  `LX.at(${scriptJson(id)})`,
  `LX.define(${scriptJson(id)}, function (S, LX, THREE) {\n${js}\n})`,
];

export function deckDocument(options: DeckPageOptions) {
  const { look, template, three } = options;
  const scripted = options.slides.filter(runsScript);
  return [
    "<!doctype html>",
    `<html lang="vi"${isKieu2Look(look) ? ` class="lx-k2${template ? " lx-mau" : ""}"` : ""}><head>`,
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${deckContentSecurityPolicy}">`,
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    ...stylesheets(options).filter(Boolean).map(styleElement),
    three && scripted.some(uses3d) ? scriptElement(three) : "",
    '</head><body><main id="lx-stage">',
    ...sections(options),
    "</main>",
    ...[runtime(options), ...scripted.flatMap(slideScripts)].map(scriptElement),
    "</body></html>",
  ].join("");
}
