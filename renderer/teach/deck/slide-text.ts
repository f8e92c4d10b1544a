/** Puts a text that was edited in the frame into its slide. The frame is not trusted: only plain formatting passes. */
import type { Slide } from "#core/teach/slide.ts";

const KEPT = new Set(["b", "strong", "i", "em", "u", "sup", "sub", "br", "span"]);
const DROPPED_WHOLE = new Set(
  "script style template noscript iframe object embed svg math canvas textarea select head title".split(" "),
);

/** Without the opening tag, a style element at the beginning would be moved into the head, and lost. */
const parseBody = (html: string) => new DOMParser().parseFromString(`<!doctype html><body>${html}`, "text/html").body;

function copySafeInline(source: Node, target: Element, document: Document) {
  for (const node of source.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) target.append(document.createTextNode(node.textContent ?? ""));
    if (node.nodeType !== Node.ELEMENT_NODE) continue;
    const { localName, className } = node as Element;
    if (DROPPED_WHOLE.has(localName)) continue;
    const copy = KEPT.has(localName) ? target.appendChild(document.createElement(localName)) : target;
    const names = localName === "span" && className.replace(/[^\w -]/g, "").trim();
    if (names) copy.className = names;
    copySafeInline(node, copy, document);
  }
}

const textElement = (body: Element, t: number) => body.querySelector(`[data-lx-t="${t}"]`);

export const readSlideText = (slide: Slide, t: number) => textElement(parseBody(slide.html), t)?.innerHTML;

/** Answers the slide itself when it has no text `t`, or when nothing that is kept has changed. */
export function replaceSlideText(slide: Slide, t: number, html: string): Slide {
  const body = parseBody(slide.html);
  const element = textElement(body, t);
  if (!element) return slide;
  const before = body.innerHTML;
  element.replaceChildren();
  copySafeInline(parseBody(html), element, body.ownerDocument);
  return body.innerHTML === before ? slide : { ...slide, html: body.innerHTML };
}
