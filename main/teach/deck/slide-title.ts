/** A slide's title names it in the editor and to the AI. It is the outline's, until the heading on the slide is changed. */
import { collapseSpaces, truncateText } from "#core/base/plain-text.ts";
import { SLIDE_TITLE_MAX, type Slide } from "#core/teach/slide.ts";
import { decodeHtmlEntities } from "../slides/tex.ts";

function headingOf(html: string) {
  const markup = /<(h[12])\b[^>]*>(.*?)<\/\1>/is.exec(html)?.[2] ?? "";
  return collapseSpaces(decodeHtmlEntities(markup.replace(/<br\b[^>]*>/gi, " ").replace(/<\/?[a-z][^>]*>/gi, "")));
}

/** The title that the slide has once `html` is its markup. */
export function titleAfterEdit(slide: Slide, html: string) {
  const [before, after] = [headingOf(slide.html), headingOf(html)];
  return slide.html && after && after !== before ? truncateText(after, SLIDE_TITLE_MAX) : slide.tieuDe;
}
