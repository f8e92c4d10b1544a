/**
 * Measures a slide's texts as PowerPoint text boxes, and takes them out of the picture that the boxes will lie on.
 * What a box cannot show, such as a formula, stays in the picture.
 */
import type { SlideTextBox } from "../../../host/slide-text-box.ts";
import { all, FORMULAS, painted, STAGE } from "./page.ts";

type Run = SlideTextBox["runs"][number];
type Edges = Record<"left" | "top" | "right" | "bottom", number>;

/** From px of the stage to px of a PowerPoint slide. */
const K = 1280 / STAGE.width;
/** Room for a program that sets the same font a hair wider. */
const SLACK = { width: 6, height: 4 };
/** In a wider font one more line would cover the text below, so a title keeps its lines, as does a text that never wrapped. */
const BOLD = 600;
const TITLE_PX = 44;
/** Few teachers have the decks' one narrow font. At this size the letters that stand in for it take no more room. */
const NARROW = { font: "Oswald", size: 0.8 };

const LINE_BREAK: Run = { br: true, t: "", px: 0, color: "000000", b: false, i: false, font: "" };
const BLOCK_DISPLAY = /^(block|list-item|flex|grid|table)/;
const ALIGNMENTS: Record<string, SlideTextBox["align"]> = { center: "ctr", right: "r", end: "r", justify: "just" };
const SHIFTS: Record<string, Run["shift"]> = { super: "sup", sub: "sub" };
const UNDERLINES: Record<string, NonNullable<Run["underline"]>["style"]> = {
  double: "dbl",
  dotted: "dotted",
  dashed: "dash",
  wavy: "wavy",
};

/**
 * Only the letters go, with the lines through and under them. A highlight reaches nothing else: borders in the text's
 * colour stay, and so do the labels and bullets that a stylesheet draws, and a bar or a dot, which is an empty tag.
 */
const hiddenLetters = new Highlight();
const HIDING_STYLE = `
::highlight(lx-pptx-an) { color: transparent; -webkit-text-fill-color: transparent }
.lx-pptx-an, .lx-pptx-an * { text-shadow: none !important }
.lx-pptx-an :not(:empty) { background: none !important; border-color: transparent !important }`;

/** Computed colours may be in any notation; painted one over the other, they are four bytes. */
function hexColour(...colours: string[]) {
  const paper = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })!;
  for (const colour of colours) {
    paper.fillStyle = colour;
    paper.fillRect(0, 0, 1, 1);
  }
  const channels = [...paper.getImageData(0, 0, 1, 1).data.subarray(0, 3)];
  return channels.map((byte) => byte.toString(16).padStart(2, "0").toUpperCase()).join("");
}

/** What lies under the letters of a tag, from the lowest colour. */
function grounds(tag: Element | null): string[] {
  if (!tag) return ["white"];
  const { backgroundColor, backgroundImage } = getComputedStyle(tag);
  return [
    ...grounds(tag.parentElement),
    backgroundColor,
    ...(backgroundImage.match(/\b(rgba?|color)\([^()]*\)/g) ?? []),
  ];
}

const px = (length: string) => Number.parseFloat(length) || 0;

/** The style that draws such a line across the element's text. It is not inherited, but drawn across what is inside. */
function decoration(element: Element | null, line: string): CSSStyleDeclaration | undefined {
  if (!element) return undefined;
  const style = getComputedStyle(element);
  if (style.textDecorationLine.includes(line)) return style;
  const standsApart = style.display.startsWith("inline-") || style.position === "absolute";
  return standsApart ? undefined : decoration(element.parentElement, line);
}

function emptyRunOf(element: Element): Run {
  const style = getComputedStyle(element);
  const under = decoration(element, "underline");
  const shift = SHIFTS[style.verticalAlign];
  // PowerPoint makes raised and lowered letters smaller by itself.
  const { fontSize } = shift ? getComputedStyle(element.parentElement!) : style;
  const font = style.fontFamily.split(",")[0]!.replace(/["']/g, "").trim();
  return {
    t: "",
    px: px(fontSize) * K * (font === NARROW.font ? NARROW.size : 1),
    color: hexColour(style.color),
    b: Number(style.fontWeight) >= BOLD,
    i: style.fontStyle === "italic",
    font,
    shift,
    underline: under && {
      style: UNDERLINES[under.textDecorationStyle] ?? "sng",
      color: hexColour(under.textDecorationColor),
    },
    strike: decoration(element, "line-through") !== undefined,
  };
}

/** A line end, a row of blanks or a word. A blank that does not break is a letter like any other. */
const TOKEN = /\n|([ \t\r\f]+)|[^ \t\n\r\f]+/g;

/**
 * The text of an element as runs, the rectangle of its first line, and whether a line ends for want of room. With
 * `keepsLines`, such an end between two words becomes a line break.
 */
function readText(element: Element, keepsLines: boolean) {
  const runs: Run[] = [];
  const ground = hexColour(...grounds(element));
  let firstLine: DOMRect | undefined;
  /** Of the last word since a line break. */
  let lastPiece: DOMRect | undefined;
  let wraps = false;
  const takesBlank = () => runs.length > 0 && runs.at(-1) !== LINE_BREAK && !runs.at(-1)!.t.endsWith(" ");
  const beginsLine = ({ left, top }: DOMRect) => !!lastPiece && left < lastPiece.right - 1 && top > lastPiece.top;

  function breakLine() {
    runs.push(LINE_BREAK);
    lastPiece = undefined;
  }

  function place(word: Range) {
    const pieces = [...word.getClientRects()];
    if (keepsLines && pieces[0] && beginsLine(pieces[0])) {
      runs.at(-1)!.t = runs.at(-1)!.t.trimEnd();
      breakLine();
    }
    for (const piece of pieces) {
      firstLine ??= piece;
      wraps ||= beginsLine(piece);
      lastPiece = piece;
    }
  }

  function addText(node: Text, parent: Element) {
    // Program code and verse may keep the blanks and line ends that they were written with.
    const { whiteSpaceCollapse, textTransform } = getComputedStyle(parent);
    const keepsBreaks = whiteSpaceCollapse !== "collapse";
    const keepsBlanks = keepsBreaks && whiteSpaceCollapse !== "preserve-breaks";
    let run: Run | undefined;
    function write(text: string) {
      if (!run || run !== runs.at(-1)) {
        const highlight = hexColour(...grounds(parent));
        run = { ...emptyRunOf(parent), ...(highlight !== ground && { highlight }) };
        runs.push(run);
      }
      run.t += textTransform === "uppercase" ? text.toUpperCase() : text;
    }
    for (const { 0: token, 1: blanks, index } of node.data.matchAll(TOKEN)) {
      if (token === "\n" && keepsBreaks) breakLine();
      else if (token === "\n" || (blanks && !keepsBlanks)) {
        if (takesBlank()) write(" ");
      } else {
        const word = new Range();
        word.setStart(node, index);
        word.setEnd(node, index + token.length);
        place(word);
        write(token);
      }
    }
  }

  function walk(parent: Element) {
    for (const node of parent.childNodes) {
      if (node instanceof Text) addText(node, parent);
      if (!(node instanceof Element)) continue;
      const { display } = getComputedStyle(node);
      if (display === "none") continue;
      const isBlock = BLOCK_DISPLAY.test(display);
      if (node.localName === "br" || (isBlock && runs.length > 0 && runs.at(-1) !== LINE_BREAK)) breakLine();
      walk(node);
      if (isBlock) breakLine();
    }
  }

  walk(element);
  // Underlined blanks are a gap to fill in.
  const last = runs.findLastIndex(({ t, underline }) => t.trim() || underline);
  return { runs: runs.slice(0, last + 1), firstLine, wraps };
}

/** Takes a rectangle of the screen to px of the slide. */
type OnStage = (rect: Edges) => Edges;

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

const isWords = (node: Node) => node instanceof Text && node.data.trim() !== "";

/** A tag around the whole text, as in a table's cell, may set it larger and with that its lines further apart. */
function lineHeightOf(element: Element): number {
  const { lineHeight, fontSize } = getComputedStyle(element);
  const isWrapped = element.childElementCount === 1 && ![...element.childNodes].some(isWords);
  return Math.max(px(lineHeight) || px(fontSize) * 1.25, isWrapped ? lineHeightOf(element.firstElementChild!) : 0);
}

/** A text that is nothing but boxes, such as a number's badge and a sentence in a row, gives a text box for each. */
function partsOf(element: Element): Element[] {
  const tags = [...element.children];
  const isAllBoxes = tags.length > 0 && tags.every((tag) => getComputedStyle(tag).display !== "inline");
  const isSplit = isAllBoxes && !element.matches(FORMULAS) && ![...element.childNodes].some(isWords);
  return isSplit ? tags.flatMap(partsOf) : [element];
}

/** A badge or a gap to fill in: the letters of a text box would flow over its place. */
function holdsItsPlace(tag: Element) {
  const { display, lineHeight, fontSize, paddingLeft, paddingRight, marginLeft, marginRight } = getComputedStyle(tag);
  if (display === "none") return false;
  const around = getComputedStyle(tag.parentElement!);
  const isOwnLine = display === "block" && lineHeight === around.lineHeight && !/flex|grid/.test(around.display);
  const isSpaced = [paddingLeft, paddingRight, marginLeft, marginRight].some((length) => px(length) > px(fontSize) / 2);
  return (display !== "inline" && !isOwnLine) || isSpaced;
}

/** PowerPoint has no line over letters; and a word inside a sentence of the picture would run into its neighbours. */
function belongsToPicture(element: Element) {
  const tags = all(element, "*");
  const isGradient = (each: Element) => getComputedStyle(each).backgroundClip.includes("text");
  return (
    [element, ...tags].some((each) => each.matches(FORMULAS) || decoration(each, "overline") || isGradient(each)) ||
    tags.some(holdsItsPlace) ||
    (getComputedStyle(element).display === "inline" && [...element.parentElement!.childNodes].some(isWords))
  );
}

function textBox(element: Element, onStage: OnStage): SlideTextBox | undefined {
  const style = getComputedStyle(element);
  const isShown = element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  if (!isShown || belongsToPicture(element)) return undefined;
  // PowerPoint has no border around words.
  for (const tag of all(element, "*")) {
    const { borderBottomWidth, borderBottomStyle, borderBottomColor } = getComputedStyle(tag);
    if (px(borderBottomWidth)) tag.style.textDecoration = `underline ${borderBottomStyle} ${borderBottomColor}`;
  }
  const isTitle = Number(style.fontWeight) >= BOLD || px(style.fontSize) >= TITLE_PX;
  const { runs, firstLine, wraps } = readText(element, isTitle);
  if (!firstLine) return undefined;

  const line = onStage(firstLine);
  const content = contentBox(element, onStage);
  const lh = lineHeightOf(element);
  const top = Math.max(content.top, line.top - (lh - (line.bottom - line.top)) / 2);
  const letters = new Range();
  letters.selectNodeContents(element);
  const lines = onStage(letters.getBoundingClientRect());
  const isOneLine = lines.bottom - line.bottom < lh / 2;
  const align = ALIGNMENTS[style.textAlign] ?? "l";
  const { left: edge, right } = widened(element, align, isOneLine, onStage);
  // A counter that the stylesheet sets beside the text has all its lines begin further in.
  const left = align === "l" && !isOneLine ? Math.max(edge, lines.left) : edge;
  // A centred or right-aligned line begins further in without being indented.
  const indent = align === "ctr" || align === "r" ? 0 : Math.max(0, line.left - left);
  return {
    x: left * K,
    y: top * K,
    w: (right - left) * K,
    h: (Math.max(lh, content.bottom - top) + SLACK.height) * K,
    indent: indent * K,
    lh: lh * K,
    align,
    nowrap: !wraps,
    runs,
  };
}

function hideLetters(element: Element) {
  const letters = new Range();
  letters.selectNodeContents(element);
  hiddenLetters.add(letters);
  element.classList.add("lx-pptx-an");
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
  const texts = all(section, "[data-lx-t]").flatMap(partsOf);
  const boxes = texts.map((element) => textBox(element, onStage));
  hiddenLetters.clear();
  for (const [at, element] of texts.entries()) if (boxes[at]) hideLetters(element);
  await painted();
  return boxes.filter(Boolean);
}

export function addHidingStyle() {
  CSS.highlights.set("lx-pptx-an", hiddenLetters);
  document.head.append(Object.assign(document.createElement("style"), { textContent: HIDING_STYLE }));
}
