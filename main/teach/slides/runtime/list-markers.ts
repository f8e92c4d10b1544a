/** The numbers and bullets of a list, as PowerPoint draws them. One that it cannot draw stays in the slide's picture. */
import type { SlideTextBox } from "../../../host/slide-text-box.ts";
import { all } from "./page.ts";

type Sign = NonNullable<SlideTextBox["marker"]>["sign"];

const BULLETS: Record<string, string> = { disc: "•", circle: "◦", square: "▪" };
const NUMBERINGS: Record<string, Extract<Sign, object>["scheme"]> = {
  decimal: "arabicPeriod",
  "lower-alpha": "alphaLcPeriod",
  "lower-latin": "alphaLcPeriod",
  "upper-alpha": "alphaUcPeriod",
  "upper-latin": "alphaUcPeriod",
  "lower-roman": "romanLcPeriod",
  "upper-roman": "romanUcPeriod",
};
/** PowerPoint counts from 1, and its letters go on differently after z. */
const LAST_NUMBER = 26;

/** The room before the text, in em. */
const HANG = { bullet: 1, number: 1.4, longNumber: 2 };

export const listItems = (item: Element): Element[] => all(item.parentElement!, ":scope > li");

function numberOf(item: Element) {
  const list = item.parentElement;
  if (!(list instanceof HTMLOListElement) || list.reversed) return 0;
  const items = listItems(item);
  return items
    .slice(0, items.indexOf(item) + 1)
    .reduce((before, each) => Number(each.getAttribute("value") ?? before + 1), list.start - 1);
}

export function listMarker(item: Element): { sign: Sign; hangEm: number } | undefined {
  const { display, listStyleType: type, listStylePosition, listStyleImage } = getComputedStyle(item);
  const isPlain = listStylePosition === "outside" && listStyleImage === "none";
  if (display !== "list-item" || !isPlain || getComputedStyle(item, "::marker").content !== "normal") return undefined;
  if (BULLETS[type]) return { sign: BULLETS[type], hangEm: HANG.bullet };
  const [scheme, n] = [NUMBERINGS[type], numberOf(item)];
  if (!scheme || !(n >= 1 && n <= LAST_NUMBER)) return undefined;
  const isLong = type.endsWith("roman") || numberOf(listItems(item).at(-1)!) >= 10;
  return { sign: { scheme, n }, hangEm: isLong ? HANG.longNumber : HANG.number };
}
