/** A small, strict reader of the MathML that the typesetter writes. What it does not know it refuses. */

export interface MathElement {
  name: string;
  attrs: Record<string, string>;
  children: (MathElement | string)[];
}

/** The formula is outside what can be converted; it is then printed as its TeX. */
export class MathmlError extends Error {
  override name = "MathmlError";
}

const NAME = String.raw`[A-Za-z][\w:.-]*`;
const VALUE = `(?:"[^"]*"|'[^']*')`;
const TAG = new RegExp(String.raw`<(/?)(${NAME})((?:\s+${NAME}\s*=\s*${VALUE})*)\s*(/?)>`, "g");
const ATTRIBUTE = new RegExp(String.raw`(${NAME})\s*=\s*(${VALUE})`, "g");

const NAMED_ENTITIES = new Map(Object.entries({ amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }));

const decodeMathEntities = (text: string) =>
  text.replace(/&(?:#(x[\da-fA-F]+|\d+)|([a-z]+));/g, (reference, number?: string, name = "") => {
    // With a leading zero, Number reads "x41" as hexadecimal and "65" still as decimal.
    const codePoint = Number(`0${number}`);
    const character = codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : NAMED_ENTITIES.get(name);
    if (character === undefined) throw new MathmlError(`entity ${reference}`);
    return character;
  });

const readAttributes = (text: string) =>
  Object.fromEntries(
    [...text.matchAll(ATTRIBUTE)].map(([, name, quoted]) => [name!, decodeMathEntities(quoted!.slice(1, -1))]),
  );

/** The elements of the text, under one named "#root". */
export function mathmlTokenize(text: string) {
  const root: MathElement = { name: "#root", attrs: {}, children: [] };
  const open = [root];
  let read = 0;
  for (const { 0: tag, 1: closing, 2: name = "", 3: attributes = "", 4: selfClosing, index } of text.matchAll(TAG)) {
    const parent = open.at(-1)!;
    const between = text.slice(read, index);
    if (between.includes("<")) throw new MathmlError("markup the tokenizer does not read");
    if (between) parent.children.push(decodeMathEntities(between));
    read = index + tag.length;
    if (closing) {
      if (parent.name !== name) throw new MathmlError(`unbalanced </${name}>`);
      open.pop();
    } else {
      const element = { name, attrs: readAttributes(attributes), children: [] };
      parent.children.push(element);
      if (!selfClosing) open.push(element);
    }
  }
  const rest = text.slice(read);
  if (rest.includes("<") || open.length > 1) throw new MathmlError("unbalanced markup");
  if (rest.trim()) root.children.push(decodeMathEntities(rest));
  return root;
}

export const hasElements = ({ children }: MathElement) => children.some((child) => typeof child !== "string");

/** The children of an element that may hold no text of its own. */
export function elementChildren({ name, children }: MathElement) {
  if (children.some((child) => typeof child === "string" && child.trim())) {
    throw new MathmlError(`text inside <${name}>`);
  }
  return children.filter((child) => typeof child !== "string");
}

export const elementText = ({ children }: MathElement): string =>
  children.map((child) => (typeof child === "string" ? child : elementText(child))).join("");
