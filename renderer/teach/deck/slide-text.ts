/**
 * Puts a text that was edited in the frame into its slide. The frame is not trusted: only plain formatting passes, and
 * what the stored text had already.
 */
import { withoutControlChars } from "#core/base/plain-text.ts";
import type { Slide } from "#core/teach/slide.ts";

const KEPT = new Set(["b", "strong", "i", "em", "u", "sup", "sub", "br", "span"]);
const DROPPED_WHOLE = new Set(
  "script style template noscript iframe object embed svg math canvas textarea select head title".split(" "),
);

/** Without the opening tag, a style element at the beginning would be moved into the head, and lost. */
const parseBody = (html: string) => new DOMParser().parseFromString(`<!doctype html><body>${html}`, "text/html").body;

/** The page's own mark on a step that is shown. */
const SHOWN_STEP = "lx-hien";

/** Gives `copy` the attributes of `tag` that one of the `stored` tags has too. A span also keeps a class of plain letters. */
function copyAttributes(tag: Element, copy: Element, stored: Element[]) {
  const safeClass = (name: string) => {
    if (stored.some(({ classList }) => classList.contains(name))) return name;
    return tag.localName === "span" && name !== SHOWN_STEP ? name.replace(/[^\w-]/g, "") : "";
  };
  for (const attribute of tag.attributes) {
    const { name, value } = attribute;
    const classes = name === "class" && [...tag.classList].map(safeClass).filter(Boolean).join(" ");
    if (stored.some((each) => each.getAttribute(name) === value)) copy.setAttributeNode(attribute.cloneNode() as Attr);
    else if (classes) copy.className = classes;
  }
}

/** `stored` are the tags that the text had before: what they hold is the slide's own, and stays. */
function copySafeInline(source: Node, target: Element, document: Document, stored: Element[]) {
  for (const node of source.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) target.append(withoutControlChars(node.textContent ?? "", " "));
    if (node.nodeType !== Node.ELEMENT_NODE) continue;
    const tag = node as Element;
    const { localName } = tag;
    const namesakes = stored.filter((each) => each.localName === localName);
    if (DROPPED_WHOLE.has(localName)) {
      const same = namesakes.find((each) => each.outerHTML === tag.outerHTML);
      if (same) target.append(same.cloneNode(true));
    } else if (KEPT.has(localName) || namesakes.length > 0) {
      const copy = target.appendChild(document.createElement(localName));
      copyAttributes(tag, copy, namesakes);
      copySafeInline(tag, copy, document, stored);
    } else copySafeInline(tag, target, document, stored);
  }
}

/** The selectors by which `js` may look for the tag. */
function hooksOf(tag: Element, js: string) {
  const words = new Set(js.match(/[\w-]+/g));
  const named = (names: Iterable<string>) => [...names].filter((name) => words.has(name));
  return [
    ...named([tag.id]).map((id) => `[id="${id}"]`),
    ...named(tag.classList).map((name) => `[class~="${name}"]`),
    ...named(tag.getAttributeNames().filter((name) => name.startsWith("data-"))).map((name) => `[${name}]`),
  ];
}

/** A slider whose reading was typed away must go on working: the tag that its script writes to stays, unseen. */
function keepScriptedTags(element: Element, stored: Element[], js: string) {
  for (const tag of stored) {
    if (hooksOf(tag, js).every((hook) => element.querySelector(hook))) continue;
    element.appendChild(tag.cloneNode() as Element).setAttribute("style", "display:none");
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
  const stored = [...element.querySelectorAll("*")];
  element.replaceChildren();
  copySafeInline(parseBody(html), element, body.ownerDocument, stored);
  keepScriptedTags(element, stored, slide.js);
  return body.innerHTML === before ? slide : { ...slide, html: body.innerHTML };
}
