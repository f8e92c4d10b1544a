/** The paragraph styles of a Word document, as far as they tell headings, lists and fonts. Sizes are half-points. */
import { childrenNamed, firstChildNamed, intAttribute, isOn, type MaybeNode } from "../xml.ts";

/** Word keeps most values in the attribute "w:val" of an element of their own. */
export const textValue = (node: MaybeNode, ...path: string[]) => firstChildNamed(node, ...path)?.attrs["w:val"];
export const intValue = (node: MaybeNode, ...path: string[]) => intAttribute(firstChildNamed(node, ...path), "w:val");

export const DEFAULT_SIZE = 24;

export function readRunProperties(properties: MaybeNode) {
  const bold = firstChildNamed(properties, "w:b");
  const fonts = firstChildNamed(properties, "w:rFonts")?.attrs ?? {};
  return {
    bold: bold && isOn(bold),
    size: intValue(properties, "w:sz"),
    // "w:cs" names the font of other scripts, and leaves the inherited one to Latin letters.
    font: fonts["w:ascii"] ?? fonts["w:hAnsi"],
    vertAlign: textValue(properties, "w:vertAlign"),
  };
}

/** What a paragraph, or a style, says of its place in the outline and in a list. */
export function readParagraphProperties(owner: MaybeNode) {
  const properties = firstChildNamed(owner, "w:pPr");
  // Outline levels count from 0, and 9 is body text.
  const level = intValue(properties, "w:outlineLvl") ?? 9;
  return {
    outline: level >= 0 && level < 9 ? level + 1 : undefined,
    numId: textValue(properties, "w:numPr", "w:numId"),
    ilvl: intValue(properties, "w:numPr", "w:ilvl"),
  };
}

/** The built-in styles have English names in every language of Word. */
function outlineOfName(name: string) {
  const level = /^heading *([1-9])$/.exec(name)?.[1];
  return level ? Number(level) : name === "title" ? 1 : undefined;
}

function readStyle(style: MaybeNode) {
  const name = textValue(style, "w:name")?.toLowerCase() ?? "";
  const own = readParagraphProperties(style);
  return {
    ...readRunProperties(firstChildNamed(style, "w:rPr")),
    ...own,
    outline: own.outline ?? outlineOfName(name),
    basedOn: textValue(style, "w:basedOn"),
    toc: /^(toc *[1-9]|table of figures)$/.test(name),
  };
}
type StyleEntry = ReturnType<typeof readStyle>;

export function readStyles(root: MaybeNode) {
  const defaults = ["w:docDefaults", "w:rPrDefault", "w:rPr"].reduce(
    (node, name) => firstChildNamed(node, name) ?? node,
    root,
  );
  const { size = DEFAULT_SIZE, font = "" } = readRunProperties(defaults);
  const entries = new Map(childrenNamed(root, "w:style").map((style) => [style.attrs["w:styleId"], readStyle(style)]));
  entries.delete(undefined);
  const normal = childrenNamed(root, "w:style").find(
    ({ attrs }) => attrs["w:type"] === "paragraph" && ["1", "true", "on"].includes(attrs["w:default"] ?? ""),
  );
  return { size, font, normal: normal?.attrs["w:styleId"], entries };
}
export type Styles = ReturnType<typeof readStyles>;

/** A style, followed by those that it is based on. */
export function styleChain(styles: Styles, id: string | undefined) {
  const chain: StyleEntry[] = [];
  for (let style = styles.entries.get(id); style && !chain.includes(style); style = styles.entries.get(style.basedOn)) {
    chain.push(style);
  }
  return chain;
}

/**
 * A style with what it inherits from the styles that it is based on, and last from the document's defaults. A paragraph
 * that names none has the default style.
 */
export function resolveStyle(styles: Styles, id: string | undefined) {
  const chain = styleChain(styles, styles.entries.has(id) ? id : styles.normal);
  const inherited = <Key extends keyof StyleEntry>(key: Key) => chain.find((style) => style[key] !== undefined)?.[key];
  return {
    id,
    bold: inherited("bold") ?? false,
    size: inherited("size") ?? styles.size,
    font: inherited("font") ?? styles.font,
    outline: inherited("outline"),
    numId: inherited("numId"),
    ilvl: inherited("ilvl"),
    toc: chain.some(({ toc }) => toc),
  };
}
export type ResolvedStyle = ReturnType<typeof resolveStyle>;

export const styleOf = (styles: Styles, paragraph: MaybeNode) =>
  resolveStyle(styles, textValue(paragraph, "w:pPr", "w:pStyle"));
