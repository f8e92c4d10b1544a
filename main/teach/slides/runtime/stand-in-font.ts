/**
 * Few teachers have the deck's fonts, and the one that stands in is often wider: by a third beside a narrow title font.
 * A text that would then run into its neighbours is set smaller.
 */
import type { SlideTextBox } from "../../../host/slide-text-box.ts";
import { quotedFamily } from "./measure.ts";

type Runs = SlideTextBox["runs"];
export type Edges = Record<"left" | "top" | "right" | "bottom", number>;

/** What office programs fall back on, the widest first. */
const STAND_INS = '"DejaVu Sans", Arial, sans-serif';
/** The factors that are tried, from 1 to 0.6. */
const SHRINKS = Array.from({ length: 21 }, (_, step) => 1 - step / 50);
/** Of raised and lowered letters. */
const SHIFTED_SIZE = 2 / 3;

/** It has a ground or a border, which stays in the picture where it is. */
export function isPainted(element: Element) {
  const { backgroundColor, backgroundImage, borderWidth, boxShadow } = getComputedStyle(element);
  return [backgroundColor, backgroundImage, borderWidth, boxShadow].join() !== "rgba(0, 0, 0, 0),none,0px,none";
}

/** How far on the screen a text's `lines` may grow: to what stands beside and below them, and to the edge of their card. */
export function roomAround(element: Element, lines: Edges): Edges {
  const room = { left: -Infinity, top: lines.top, right: Infinity, bottom: Infinity };
  const limit = ({ left = room.left, right = room.right, bottom = room.bottom }) => {
    room.left = Math.max(room.left, left);
    room.right = Math.min(room.right, right);
    room.bottom = Math.min(room.bottom, bottom);
  };
  for (let around = element; ; around = around.parentElement!) {
    const isSlide = around.matches(".lx-slide");
    if (isSlide || isPainted(around)) limit(around.getBoundingClientRect());
    if (isSlide) return room;
    for (const other of around.parentElement!.children) {
      if (other === around || other.matches(".lx-wm") || !other.checkVisibility()) continue;
      const { left, top, right, bottom } = other.getBoundingClientRect();
      const isBeside = top < lines.bottom && bottom > lines.top;
      if (isBeside && left >= lines.right - 1) limit({ right: left });
      if (isBeside && right <= lines.left + 1) limit({ left: right });
      if (top >= lines.bottom - 1 && left < lines.right && right > lines.left) limit({ bottom: top });
    }
  }
}

/** A font that the page does not bring along, such as a template's, may well be on the machine. */
function familiesFor(font: string) {
  const isOurs = [...document.fonts].some(({ family }) => family.replaceAll('"', "") === font);
  return isOurs ? STAND_INS : `${quotedFamily(font)}, ${STAND_INS}`;
}

/** Of each paragraph, the widths of its words in the font that stands in, and of the blanks after them. */
function measureWords(runs: Runs) {
  const pen = new OffscreenCanvas(1, 1).getContext("2d")!;
  const paragraphs = [[{ word: 0, blank: 0 }]];
  for (const { br, t, b, px, shift, font } of runs) {
    if (br) paragraphs.push([{ word: 0, blank: 0 }]);
    const words = paragraphs.at(-1)!;
    pen.font = `${b ? "bold" : ""} ${shift ? px * SHIFTED_SIZE : px}px ${familiesFor(font)}`;
    for (const [piece, blanks] of t.matchAll(/( +)|[^ ]+/g)) {
      if (!blanks && words.at(-1)!.blank > 0) words.push({ word: 0, blank: 0 });
      words.at(-1)![blanks ? "blank" : "word"] += pen.measureText(piece).width;
    }
  }
  return paragraphs;
}

/** The factor, 1 for most texts, at which the runs take no more than `lines` lines of `width`, or their own if more. */
export function shrinkToFit(runs: Runs, { width, indent, lines }: Record<"width" | "indent" | "lines", number>) {
  const paragraphs = measureWords(runs);
  function fits(shrink: number) {
    let count = 0;
    for (const words of paragraphs) {
      let used = count === 0 ? indent : 0;
      count += 1;
      for (const { word, blank } of words) {
        if (word * shrink > width) return false;
        if (used + word * shrink > width) [count, used] = [count + 1, 0];
        used += (word + blank) * shrink;
      }
    }
    return count <= Math.max(lines, paragraphs.length);
  }
  return SHRINKS.find(fits) ?? SHRINKS.at(-1)!;
}
