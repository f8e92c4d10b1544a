/**
 * Makes a drawing of the AI safe to show and print. The result is built from nothing: only names from the lists below,
 * cleaned values and escaped text get into it, so what the scanner misreads is lost rather than let through.
 */
import { SVG_NAMESPACE } from "./plot.ts";

/** Finds a name in any letter case, and gives it as SVG spells it. */
const spellings = (names: string) => new Map(names.split(/\s+/).map((name) => [name.toLowerCase(), name]));

const KEPT_ELEMENTS = spellings(
  "svg g path rect circle ellipse line polyline polygon text tspan defs linearGradient radialGradient stop marker",
);

/** These go with everything inside them. Of any other unknown element only the tags go. */
const DROPPED_ELEMENTS = spellings(
  `script style foreignObject image use a iframe object embed audio video animate set animateMotion animateTransform
   pattern mask clipPath filter symbol switch title desc`,
);

/** No event handler, no style, no class, no link. */
const KEPT_ATTRIBUTES = spellings(
  `viewBox d x y x1 y1 x2 y2 cx cy r rx ry fx fy width height points dx dy fill stroke stroke-width stroke-linecap
   stroke-linejoin stroke-dasharray stroke-dashoffset opacity fill-opacity stroke-opacity fill-rule transform font-size
   font-weight font-style text-anchor dominant-baseline id offset stop-color stop-opacity gradientUnits
   gradientTransform markerWidth markerHeight refX refY orient markerUnits marker-end marker-start marker-mid rotate
   font-family preserveAspectRatio paint-order`,
);

/** The elements that show something, with the attribute that they cannot do without. */
const DRAWABLES = new Map([
  ["text", null],
  ["line", null],
  ["rect", null],
  ["path", "d"],
  ["polyline", "points"],
  ["polygon", "points"],
  ["circle", "r"],
  ["ellipse", "rx"],
]);

const MAX_VALUE_LENGTH = 4000;

const CONTROL_CHARS = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/g;
const DECLARATIONS = /<!--.*?-->|<\?.*?\?>|<!\[CDATA\[.*?\]\]>|<!DOCTYPE[^>]*>/gis;
const ATTRIBUTE = /\s+([^\s=/>"']+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|((?:[^\s"'/>]|\/(?!>))+)))?/g;
const TAG = new RegExp(
  `<(?<closing>/?)(?<name>[A-Za-z][\\w:-]*)(?<attributes>(?:${ATTRIBUTE.source})*)\\s*(?<empty>/?)>`,
  "g",
);
const VIEW_BOX = /^-?[\d.]+(?:[\s,]+-?[\d.]+){3}$/;

type Tag = { name: string; kind: "open" | "close" | "empty"; attributes: string };

/** Null for a drawing without a root, without a view box or with nothing to see. `prefix` is put before every id. */
export function sanitizeSvg(source: string, prefix = ""): string | null {
  const written: string[] = [];
  const open: string[] = [];
  /** Drawings inside the drawing lose their tags and keep their content. */
  let innerRoots = 0;
  let showsSomething = false;

  const closeDownTo = (depth: number) => written.push(...open.splice(depth).map(closingTag).reverse());

  for (const piece of keptPieces(source)) {
    if (typeof piece === "string") {
      if (open.at(-1) === "text" || open.at(-1) === "tspan") written.push(escapeText(piece));
      continue;
    }
    const { name, kind } = piece;
    const isRoot = written.length === 0;
    if (kind === "close") {
      if (name === "svg" && innerRoots > 0) innerRoots -= 1;
      else if (open.includes(name)) closeDownTo(open.lastIndexOf(name));
      continue;
    }
    if (isRoot && name !== "svg") continue;
    if (!isRoot && open.length === 0) break;
    if (!isRoot && name === "svg") {
      if (kind === "open") innerRoots += 1;
      continue;
    }

    const attributes = isRoot ? rootAttributes(piece, prefix) : keptAttributes(piece, prefix);
    if (!attributes) return null;
    const needed = DRAWABLES.get(name);
    showsSomething ||= needed === null || (needed !== undefined && attributes.has(needed));
    written.push(openingTag(piece, attributes));
    if (kind === "open") open.push(name);
  }
  closeDownTo(0);
  return showsSomething ? written.join("") : null;
}

/** The tags of kept elements and the texts before any tag, as far as they stand outside the dropped elements. */
function* keptPieces(source: string): Generator<Tag | string> {
  const markup = source.replace(CONTROL_CHARS, "").replace(DECLARATIONS, "");
  let droppedDepth = 0;
  let textStart = 0;
  for (const match of markup.matchAll(TAG)) {
    const text = markup.slice(textStart, match.index);
    textStart = match.index + match[0].length;
    if (droppedDepth === 0 && text.trim()) yield text;

    const { closing, name, attributes, empty } = match.groups!;
    const key = name!.toLowerCase().replace(/^svg:/, "");
    const kind = closing ? "close" : empty ? "empty" : "open";
    const kept = KEPT_ELEMENTS.get(key);
    if (DROPPED_ELEMENTS.has(key)) droppedDepth = Math.max(0, droppedDepth + { open: 1, close: -1, empty: 0 }[kind]);
    else if (kept && droppedDepth === 0) yield { name: kept, kind, attributes: attributes! };
  }
}

/** Only the first attribute of a name counts, even when its value is refused. */
function keptAttributes(tag: Tag, prefix: string) {
  const kept = new Map<string, string>();
  const seen = new Set<string>();
  for (const [, rawName, ...values] of tag.attributes.matchAll(ATTRIBUTE)) {
    const key = rawName!.toLowerCase();
    const name = KEPT_ATTRIBUTES.get(key);
    if (!name || seen.has(name)) continue;
    seen.add(name);
    const value = sanitizeSvgValue(key, values.join(""), prefix);
    if (value !== null && (name !== "viewBox" || VIEW_BOX.test(value))) kept.set(name, value);
  }
  return kept;
}

/** Whoever shows the drawing decides on its size, from the view box. */
function rootAttributes(tag: Tag, prefix: string) {
  const attributes = new Map([["xmlns", SVG_NAMESPACE], ...keptAttributes(tag, prefix)]);
  attributes.delete("width");
  attributes.delete("height");
  return attributes.has("viewBox") ? attributes : null;
}

/** What is left holds no character that would need escaping, and points nowhere but into the drawing itself. */
function sanitizeSvgValue(name: string, raw: string, prefix: string) {
  const value = raw
    .replace(/[\t\n\r]+/g, " ")
    .replaceAll('"', "'")
    .trim();
  if (/[<>\\&]|javascript:|expression\s*\(|@import/i.test(value)) return null;
  if (/url\s*\(/i.test(value)) {
    const id = /^url\(\s*#([\w-]+)\s*\)$/i.exec(value)?.[1];
    return id ? `url(#${prefix}${id})` : null;
  }
  if (name === "id") return /^[\w-]{1,40}$/.test(value) ? prefix + value : null;
  return value.length <= MAX_VALUE_LENGTH ? value : null;
}

const openingTag = ({ name, kind }: Tag, attributes: Map<string, string>) =>
  `<${name}${[...attributes].map(([key, value]) => ` ${key}="${value}"`).join("")}${kind === "empty" ? "/" : ""}>`;

const closingTag = (name: string) => `</${name}>`;

/** XML knows five entities; any other would keep the whole drawing from loading. */
const escapeText = (text: string) =>
  text
    .replace(/\s+/g, " ")
    .replace(/&(?!(?:amp|lt|gt|quot|apos);)/g, "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;");
