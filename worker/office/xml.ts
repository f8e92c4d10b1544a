/**
 * Reads one XML part of an Office file into a tree, and finds things in it. Office programs always write the same
 * prefixes, so no namespace is resolved: names are matched as written ("w:p"). Nothing outside the text is ever loaded.
 */

export interface XmlNode {
  name: string;
  attrs: Record<string, string>;
  /** Elements and texts in document order. White space is text too: `<a:t> </a:t>` is the blank between two words. */
  children: (XmlNode | string)[];
}

const NAMED_REFERENCES: Record<string, string> = { lt: "<", gt: ">", amp: "&", quot: '"', apos: "'" };

/** Throws on a number beyond Unicode. */
const decodeXmlEntities = (text: string) =>
  text.includes("&")
    ? text.replace(/&(?:(lt|gt|amp|quot|apos)|#(\d+)|#x([\da-fA-F]+));/g, (_, name, decimal, hex) =>
        name ? NAMED_REFERENCES[name]! : String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hex, 16)),
      )
    : text;

/** The names and undecoded values in the rest of a tag. A name without a quoted value is passed over. */
function parseXmlAttributes(text: string) {
  const pairs: [name: string, value: string][] = [];
  for (const [, name, double, single] of text.matchAll(/([^\s=/>]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'))?/g)) {
    const value = double ?? single;
    if (value !== undefined) pairs.push([name!, value]);
  }
  return pairs;
}

/** The place of the ">" that ends a start tag, which is the first one outside quotes; -1 without one. */
function endOfStartTag(text: string, from: number) {
  for (let at = from; at < text.length; at += 1) {
    const char = text[at]!;
    if (char === ">") return at;
    if (char === '"' || char === "'") at = text.indexOf(char, at + 1);
    if (at < 0) break;
  }
  return -1;
}

function elementOf(tag: string): XmlNode {
  const nameEnd = tag.search(/[\s/]|$/);
  const attrs: XmlNode["attrs"] = {};
  for (const [name, value] of parseXmlAttributes(tag.slice(nameEnd))) attrs[name] = decodeXmlEntities(value);
  return { name: tag.slice(0, nameEnd), attrs, children: [] };
}

/** The root element. Throws on malformed text. */
export function parseXml(text: string): XmlNode {
  const document: XmlNode = { name: "", attrs: {}, children: [] };
  const open = [document];
  let at = 0;
  /** Moves behind the markup that starts here, and answers what stands between its two marks. */
  const enclosed = (start: string, end: string, what: string) => {
    const from = at + start.length;
    const to = text.indexOf(end, from);
    if (to < 0) throw new Error(`unclosed ${what}`);
    at = to + end.length;
    return text.slice(from, to);
  };

  for (let markup = text.indexOf("<"); markup >= 0; markup = text.indexOf("<", at)) {
    const parent = open.at(-1)!;
    if (markup > at) parent.children.push(decodeXmlEntities(text.slice(at, markup)));
    at = markup;
    const kind = text[at + 1];
    if (kind === "/") {
      const name = enclosed("</", ">", "end tag").trim();
      if (parent === document || name !== parent.name) throw new Error(`unexpected </${name}>`);
      open.pop();
    } else if (kind !== "!" && kind !== "?") {
      const end = endOfStartTag(text, at);
      if (end < 0) throw new Error("unclosed tag");
      const element = elementOf(text.slice(at + 1, end));
      parent.children.push(element);
      if (text[end - 1] !== "/") open.push(element);
      at = end + 1;
    } else if (text.startsWith("<!--", at)) enclosed("<!--", "-->", "comment");
    else if (text.startsWith("<![CDATA[", at)) parent.children.push(enclosed("<![CDATA[", "]]>", "CDATA"));
    else enclosed("<", ">", "declaration");
  }

  if (open.length > 1) throw new Error(`unclosed <${open.at(-1)!.name}>`);
  const [root] = childElements(document);
  if (!root) throw new Error("no root element");
  return root;
}

/** Every query takes a missing element as an empty one, so that queries can be chained. */
export type MaybeNode = XmlNode | undefined;

export const childElements = (node: MaybeNode) => node?.children.filter((child) => typeof child !== "string") ?? [];

export const childrenNamed = (node: MaybeNode, name: string) =>
  childElements(node).filter((child) => child.name === name);

/** With several names, the way down: the first child of the first name, its first child of the second, and so on. */
export function firstChildNamed(node: MaybeNode, ...path: string[]) {
  let found = node;
  for (const name of path) {
    found = found?.children.find((child): child is XmlNode => typeof child !== "string" && child.name === name);
  }
  return found;
}

/** In document order. Neither a match nor an element named `barrier` is searched inside. */
export function descendantsNamed(node: MaybeNode, name: string, barrier?: string) {
  const found: XmlNode[] = [];
  const ahead = node?.children.toReversed() ?? [];
  while (ahead.length > 0) {
    const next = ahead.pop()!;
    if (typeof next === "string") continue;
    if (next.name === name) found.push(next);
    else if (next.name !== barrier) for (let at = next.children.length; at-- > 0; ) ahead.push(next.children[at]!);
  }
  return found;
}

/** The element's own text, without that of its descendants. */
export const textOf = (node: MaybeNode) => node?.children.filter((child) => typeof child === "string").join("") ?? "";

/** The texts of all elements of one name inside an element, joined. */
export const textsNamed = (node: MaybeNode, name: string) => descendantsNamed(node, name).map(textOf).join("");

/** An on/off property is on by being there, unless its value says otherwise. */
export const isOn = (node: MaybeNode, attribute = "w:val") =>
  node !== undefined && !["0", "false", "off"].includes(node.attrs[attribute] ?? "");

export function intAttribute(node: MaybeNode, attribute: string) {
  const value = node?.attrs[attribute];
  // More digits than these are not counted exactly, and no real file has them.
  return value !== undefined && /^-?\d{1,15}$/.test(value) ? Number(value) : undefined;
}

/**
 * "mc:AlternateContent" says one thing twice, for newer programs and for older ones. The fallback is visited only when
 * the choice did not change `measure`, a count of what the caller has made so far.
 */
export function pickAlternateContent(element: XmlNode, visit: (branch: XmlNode) => void, measure: () => number) {
  const before = measure();
  const choice = firstChildNamed(element, "mc:Choice");
  if (choice) visit(choice);
  const fallback = firstChildNamed(element, "mc:Fallback");
  if (fallback && measure() === before) visit(fallback);
}
