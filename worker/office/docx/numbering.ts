/** Word does not store the "Câu 12." before a paragraph, only its list and level: whoever reads must count along. */
import { childrenNamed, intAttribute, type MaybeNode, type XmlNode } from "../xml.ts";
import { intValue, textValue } from "./styles.ts";

interface ListLevel {
  start: number;
  fmt: string;
  /** The label, with "%1" for the counter of the first level, "%2" for that of the second. */
  text: string;
  /** Paragraphs of this style stand on this level. */
  pStyle: string | undefined;
}

export interface List {
  /** All by level, from 0. Lists of one definition share their levels and count on from each other… */
  levels: Map<number, ListLevel>;
  counters: Map<number, number>;
  /** …except where a list names the number of its first item: that is how Word stores "Restart at 1". */
  restarts: Map<number, number | undefined>;
}

function readLevel(level: XmlNode): [number, ListLevel] {
  const ilvl = intAttribute(level, "w:ilvl") ?? 0;
  return [
    ilvl,
    {
      start: intValue(level, "w:start") ?? 1,
      fmt: textValue(level, "w:numFmt") ?? "decimal",
      text: textValue(level, "w:lvlText") ?? `%${ilvl + 1}.`,
      pStyle: textValue(level, "w:pStyle"),
    },
  ];
}

/** The lists by their `numId`, none of them begun. */
export function readNumbering(root: MaybeNode) {
  const definitions = new Map(
    childrenNamed(root, "w:abstractNum").map((definition) => [
      definition.attrs["w:abstractNumId"],
      { levels: new Map(childrenNamed(definition, "w:lvl").map(readLevel)), counters: new Map<number, number>() },
    ]),
  );
  const lists = new Map<string, List>();
  for (const list of childrenNamed(root, "w:num")) {
    const numId = list.attrs["w:numId"];
    const definition = definitions.get(textValue(list, "w:abstractNumId"));
    const restarts = new Map(
      childrenNamed(list, "w:lvlOverride").map((level) => [
        intAttribute(level, "w:ilvl") ?? 0,
        intValue(level, "w:startOverride"),
      ]),
    );
    // By the id 0 a paragraph leaves the list of its style.
    if (definition && numId && numId !== "0") lists.set(numId, { ...definition, restarts });
  }
  return lists;
}

export const levelOfStyle = ({ levels }: List, styleId: string | undefined) =>
  [...levels].find(([, { pStyle }]) => pStyle !== undefined && pStyle === styleId)?.[0];

const ROMAN = { M: 1000, CM: 900, D: 500, CD: 400, C: 100, XC: 90, L: 50, XL: 40, X: 10, IX: 9, V: 5, IV: 4, I: 1 };
const MAX_ROMAN = 3999;

function romanNumeral(value: number): string {
  const largest = Object.entries(ROMAN).find(([, worth]) => worth <= value);
  return largest ? largest[0] + romanNumeral(value - largest[1]) : "";
}

function formatListNumber(value: number, fmt = "decimal") {
  const [, letterCase, kind] = /^(upper|lower)(Roman|Letter)$/.exec(fmt) ?? [];
  if (!kind || value < 1 || value > MAX_ROMAN) return String(value);
  const upper = kind === "Roman" ? romanNumeral(value) : String.fromCharCode(65 + ((value - 1) % 26));
  return letterCase === "upper" ? upper : upper.toLowerCase();
}

/** Counts one more item of a level, which begins the deeper levels anew, and answers its label. */
export function nextListLabel({ levels, counters, restarts }: List, ilvl: number) {
  const level = levels.get(ilvl);
  if (!level || level.fmt === "none") return "";
  if (level.fmt === "bullet") return "•";
  counters.set(ilvl, restarts.get(ilvl) ?? (counters.get(ilvl) ?? level.start - 1) + 1);
  restarts.delete(ilvl);
  for (const counted of counters.keys()) if (counted > ilvl) counters.delete(counted);
  return level.text.replace(/%(\d)/g, (_, digit) => {
    const named = levels.get(digit - 1);
    return formatListNumber(counters.get(digit - 1) ?? named?.start ?? 1, named?.fmt);
  });
}
