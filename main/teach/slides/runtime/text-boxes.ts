/**
 * Measures a slide's texts as PowerPoint text boxes, and takes them out of the picture that the boxes will lie on.
 * What a box cannot show, such as a formula, stays in the picture.
 */
import type { SlideTextBox } from "../../../host/slide-text-box.ts";
import { all, FORMULAS, painted, STAGE } from "./page.ts";

type Run = SlideTextBox["runs"][number];

/** From px of the stage to px of a PowerPoint slide. */
const K = 1280 / STAGE.width;
/** Room for a program that sets the same font a hair wider. */
const SLACK = { width: 6, height: 4 };

const LINE_BREAK: Run = { br: true, t: "", px: 0, color: "000000", b: false, i: false, font: "" };
const BLOCK_DISPLAY = /^(block|list-item|flex|grid|table)/;
const ALIGNMENTS: Record<string, SlideTextBox["align"]> = { center: "ctr", right: "r", end: "r", justify: "just" };
const SHIFTS: Record<string, Run["shift"]> = { super: "sup", sub: "sub" };

/** Only the letters go: borders in the text's colour stay, and so do the labels and bullets that a stylesheet draws. */
const HIDING_STYLE = `
.lx-pptx-an, .lx-pptx-an * { -webkit-text-fill-color: transparent !important; text-shadow: none !important }
${["::before", "::after", "::marker"].map((part) => `:is(.lx-pptx-an, .lx-pptx-an *)${part}`).join()} {
  -webkit-text-fill-color: currentcolor !important }`;

/** A computed colour may be in any notation; painted, it is four bytes. */
function hexColour(colour: string) {
  const paper = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })!;
  paper.fillStyle = colour;
  paper.fillRect(0, 0, 1, 1);
  const channels = [...paper.getImageData(0, 0, 1, 1).data.subarray(0, 3)];
  return channels.map((byte) => byte.toString(16).padStart(2, "0").toUpperCase()).join("");
}

const px = (length: string) => Number.parseFloat(length) || 0;

function runOf(text: string, element: Element): Run {
  const style = getComputedStyle(element);
  const shift = SHIFTS[style.verticalAlign];
  // PowerPoint makes raised and lowered letters smaller by itself.
  const { fontSize } = shift ? getComputedStyle(element.parentElement!) : style;
  return {
    t: style.textTransform === "uppercase" ? text.toUpperCase() : text,
    px: px(fontSize) * K,
    color: hexColour(style.color),
    b: Number(style.fontWeight) >= 600,
    i: style.fontStyle === "italic",
    font: style.fontFamily.split(",")[0]!.replace(/["']/g, "").trim(),
    shift,
  };
}

/** The text of an element as runs, and the rectangle of its first line. */
function readText(element: Element) {
  const runs: Run[] = [];
  let firstLine: DOMRect | undefined;
  const atLineStart = () => runs.length === 0 || runs.at(-1) === LINE_BREAK;

  function addText(node: Text, parent: Element) {
    // A blank that does not break is a letter like any other.
    const collapsed = node.data.replace(/[ \t\n\r\f]+/g, " ");
    const text = atLineStart() || runs.at(-1)!.t.endsWith(" ") ? collapsed.replace(/^ /, "") : collapsed;
    if (text) runs.push(runOf(text, parent));
    if (firstLine || !text.trim()) return;
    const range = new Range();
    range.selectNodeContents(node);
    firstLine = range.getClientRects()[0];
  }

  function walk(parent: Element) {
    for (const node of parent.childNodes) {
      if (node instanceof Text) addText(node, parent);
      if (!(node instanceof Element)) continue;
      const { display } = getComputedStyle(node);
      if (display === "none") continue;
      if (node.localName === "br" || (BLOCK_DISPLAY.test(display) && runs.length > 0)) runs.push(LINE_BREAK);
      walk(node);
    }
  }

  walk(element);
  return { runs: runs.slice(0, runs.findLastIndex(({ t }) => t.trim()) + 1), firstLine };
}

/** `onStage` takes a rectangle of the screen to px of the slide. */
type OnStage = (rect: DOMRect) => Record<"left" | "top" | "right" | "bottom", number>;

function contentBox(element: Element, onStage: OnStage) {
  const { left, top, right, bottom } = onStage(element.getBoundingClientRect());
  const style = getComputedStyle(element);
  return {
    left: left + px(style.paddingLeft) + px(style.borderLeftWidth),
    right: right - px(style.paddingRight) - px(style.borderRightWidth),
    bottom: bottom - px(style.paddingBottom) - px(style.borderBottomWidth),
    top,
  };
}

/**
 * A box that is only as wide as its one line would wrap in a wider font. It gets the room that its parent has to spare,
 * on the sides that leave the text where it is. A text of several lines keeps its width, and with it its lines.
 */
function widened(element: Element, align: SlideTextBox["align"], isOneLine: boolean, onStage: OnStage) {
  const { left, right } = contentBox(element, onStage);
  const parent = element.parentElement!;
  const hugsText =
    getComputedStyle(element).display.startsWith("inline") || getComputedStyle(parent).display.endsWith("flex");
  const room = hugsText && isOneLine ? contentBox(parent, onStage) : { left, right };
  const [before, after] = [Math.max(0, left - room.left), Math.max(0, room.right - right)];
  if (align === "r") return { left: left - before - SLACK.width, right };
  if (align !== "ctr") return { left, right: right + after + SLACK.width };
  const margin = Math.min(before, after) + SLACK.width / 2;
  return { left: left - margin, right: right + margin };
}

function textBox(element: Element, onStage: OnStage): SlideTextBox | undefined {
  const style = getComputedStyle(element);
  const isPainted = style.backgroundClip.includes("text");
  const isShown = element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  if (element.querySelector(FORMULAS) || isPainted || !isShown) return undefined;
  const { runs, firstLine } = readText(element);
  if (!firstLine) return undefined;

  const line = onStage(firstLine);
  const content = contentBox(element, onStage);
  const lh = px(style.lineHeight) || px(style.fontSize) * 1.25;
  const top = Math.max(content.top, line.top - (lh - (line.bottom - line.top)) / 2);
  const letters = new Range();
  letters.selectNodeContents(element);
  const isOneLine = onStage(letters.getBoundingClientRect()).bottom - line.bottom < lh / 2;
  const align = ALIGNMENTS[style.textAlign] ?? "l";
  const { left, right } = widened(element, align, isOneLine, onStage);
  return {
    x: left * K,
    y: top * K,
    w: (right - left) * K,
    h: (Math.max(lh, content.bottom - top) + SLACK.height) * K,
    // A centred or right-aligned line begins further in without being indented.
    indent: align === "ctr" || align === "r" ? 0 : Math.max(0, line.left - left) * K,
    lh: lh * K,
    align,
    nowrap: style.textWrapMode === "nowrap",
    runs,
  };
}

export async function takeTextBoxes(section: HTMLElement | undefined, scale: number) {
  if (!section) return [];
  const { x, y } = section.getBoundingClientRect();
  const onStage: OnStage = ({ left, top, right, bottom }) => ({
    left: (left - x) / scale,
    top: (top - y) / scale,
    right: (right - x) / scale,
    bottom: (bottom - y) / scale,
  });
  const texts = all(section, "[data-lx-t]").map((element) => ({ element, box: textBox(element, onStage) }));
  for (const { element, box } of texts) if (box) element.classList.add("lx-pptx-an");
  await painted();
  return texts.flatMap(({ box }) => box ?? []);
}

export function addHidingStyle() {
  document.head.append(Object.assign(document.createElement("style"), { textContent: HIDING_STYLE }));
}
