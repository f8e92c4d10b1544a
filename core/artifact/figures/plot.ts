/** Draws the graph of up to three functions as a textbook does: black on white, with grid, arrows and marked points. */
import { clamp } from "../../base/numbers.ts";
import type { AxisRange, GraphFigure } from "../figure.ts";
import { type Point, sampleCurve } from "./curve.ts";
import { type Formula, parseFormula } from "./formula.ts";

/** An SVG and its size in pixels. */
export type RenderedFigure = { svg: string; w: number; h: number };

export const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

const WIDTH = 480;
/** On a sheet this narrow the letters, which keep their size, are half as large again beside the curves. */
const NARROW_WIDTH = 320;
const MIN_HEIGHT = 200;
const MAX_HEIGHT = 520;
const MARGIN = 28;
/** No font is measured here; this is about right for the figure's one font and size. */
const CHAR_WIDTH = 7;
/** Labels stay this far from the right edge, and below this baseline. */
const LABEL_INSET = 4;
const LABEL_TOP = 14;
const MAX_TICK_INTERVALS = 12;
/** Keeps a tick on the very end of a range from being lost to rounding. */
const TOLERANCE = 1e-9;

const BLACK = "#000000";
const GRID_LINE = { stroke: "#999999", "stroke-width": 0.5, opacity: 0.5 };
const AXIS_LINE = { stroke: BLACK, "stroke-width": 1.2 };
const TICK_LINE = { stroke: BLACK, "stroke-width": 1 };
const GUIDE_LINE = { stroke: "#555555", "stroke-width": 1, "stroke-dasharray": "4 3" };
const CURVE_LINE = { fill: "none", stroke: BLACK, "stroke-width": 2, "stroke-linejoin": "round" };
const FONT = { "font-family": "Times New Roman, serif", "font-size": 13 };
const ITALIC = { "font-style": "italic" };
const CENTRED = { "text-anchor": "middle" };
const ENDING_THERE = { "text-anchor": "end" };

/** `largeText` is for a picture that will be scaled down. */
export type PlotOptions = { largeText?: boolean };

/** Null when a formula cannot be read or a range is empty. */
export function plotToSvg(figure: GraphFigure, { largeText = false }: PlotOptions = {}): RenderedFigure | null {
  const formulas = figure.ham.map(({ f }) => parseFormula(f));
  if (!formulas.every((formula) => formula !== null) || !isRange(figure.x) || !isRange(figure.y)) return null;

  const frame = frameOf(figure, largeText);
  const size = { width: frame.width, height: frame.height };
  const content = [
    element("rect", { x: 0, y: 0, ...size, fill: "#ffffff" }),
    ...drawGrid(frame),
    ...drawAxes(frame),
    ...nameAxes(frame, figure),
    ...drawTicks(frame),
    ...formulas.flatMap((formula, index) => drawCurve(frame, figure, formula, figure.ham[index]!.nhan)),
    ...figure.diem
      .filter(({ x, y }) => isWithin(x, figure.x) && isWithin(y, figure.y))
      .flatMap((point) => drawPoint(frame, point)),
  ];
  const root = { xmlns: SVG_NAMESPACE, viewBox: `0 0 ${size.width} ${size.height}`, ...size };
  return { svg: element("svg", root, content.join("")), w: WIDTH, h: Math.round((size.height * WIDTH) / size.width) };
}

const isRange = ([from, to]: AxisRange) => Number.isFinite(to - from) && from < to;
const isWithin = (value: number, [from, to]: AxisRange) => value >= from && value <= to;

/** Where everything stands, in pixels. Both axes have the same scale unless the plot would be too flat or too tall. */
function frameOf({ x: [x0, x1], y: [y0, y1] }: GraphFigure, largeText: boolean) {
  const xTicks = axisTicks(x0, x1);
  const yTicks = axisTicks(y0, y1);
  const left = Math.max(MARGIN, ...yTicks.map((tick) => 8 + CHAR_WIDTH * tickLabel(tick).length));
  const width = largeText ? clamp(left + roomForTicks(x0, x1) + MARGIN, NARROW_WIDTH, WIDTH) : WIDTH;
  const xScale = (width - left - MARGIN) / (x1 - x0);
  const height = Math.round(clamp((y1 - y0) * xScale + 2 * MARGIN, MIN_HEIGHT, (MAX_HEIGHT * width) / WIDTH));
  const yScale = (height - 2 * MARGIN) / (y1 - y0);
  const toX = (x: number) => left + (x - x0) * xScale;
  const toY = (y: number) => MARGIN + (y1 - y) * yScale;
  return {
    width,
    height,
    left,
    bottom: height - MARGIN,
    xTicks,
    yTicks,
    toX,
    toY,
    /** The axes cross at the origin, or at the point of the window that is nearest to it. */
    cross: { x: toX(clamp(0, x0, x1)), y: toY(clamp(0, y0, y1)) },
    showsOrigin: isWithin(0, [x0, x1]) && isWithin(0, [y0, y1]),
  };
}
type Frame = ReturnType<typeof frameOf>;

/** Halves for a small range, else the finest of 1, 2, 5, 10, 20, … that does not crowd the axis. */
function tickStep(length: number) {
  if (length <= 2) return 0.5;
  for (let power = 1; ; power *= 10) {
    const step = [power, 2 * power, 5 * power].find((size) => length / size <= MAX_TICK_INTERVALS + TOLERANCE);
    if (step) return step;
  }
}

function axisTicks(from: number, to: number) {
  const step = tickStep(to - from);
  const ticks: number[] = [];
  for (let count = Math.ceil(from / step - TOLERANCE); count * step <= to + TOLERANCE; count += 1)
    ticks.push(count * step);
  return ticks;
}

/** The length of a level axis whose numbers do not touch. */
function roomForTicks(from: number, to: number) {
  const longest = Math.max(0, ...axisTicks(from, to).map((tick) => tickLabel(tick).length));
  return Math.ceil(((to - from) / tickStep(to - from)) * (CHAR_WIDTH * longest + LABEL_INSET));
}

export const withDecimalComma = (value: number) => String(value).replace(".", ",");
const tickLabel = (value: number) => withDecimalComma(Math.round(value * 1000) / 1000);

const drawGrid = ({ xTicks, yTicks, toX, toY, width, left, bottom }: Frame) => [
  ...xTicks.map(toX).map((x) => line(x, MARGIN, x, bottom, GRID_LINE)),
  ...yTicks.map(toY).map((y) => line(left, y, width - MARGIN, y, GRID_LINE)),
];

const drawAxes = ({ cross: { x, y }, width, left, bottom }: Frame) => [
  line(left, y, width - 8, y, AXIS_LINE),
  arrowHead({ x: width - 3, y }, { x: width - 13, y: y - 4 }, { x: width - 13, y: y + 4 }),
  line(x, bottom, x, 8, AXIS_LINE),
  arrowHead({ x, y: 3 }, { x: x - 4, y: 13 }, { x: x + 4, y: 13 }),
];

function nameAxes({ width, cross, showsOrigin }: Frame, { trucX, trucY }: GraphFigure) {
  const [xName, yName] = [trucX || "x", trucY || "y"];
  const styleOf = (name: string) => (/^[A-Za-z]$/.test(name) ? ITALIC : {});
  return [
    text(width - LABEL_INSET, cross.y - 8, xName, { ...ENDING_THERE, ...styleOf(xName) }),
    labelBeside(width, { x: cross.x, y: LABEL_TOP }, 8, yName, styleOf(yName)),
    showsOrigin ? text(cross.x - 11, cross.y + 14, "O") : "",
  ];
}

function drawTicks({ xTicks, yTicks, toX, toY, cross: { x, y }, showsOrigin }: Frame) {
  const needsMark = (tick: number) => tick !== 0 || !showsOrigin;
  return [
    ...xTicks
      .filter(needsMark)
      .flatMap((tick) => [
        line(toX(tick), y - 3, toX(tick), y + 3, TICK_LINE),
        text(toX(tick), y + 16, tickLabel(tick), CENTRED),
      ]),
    ...yTicks
      .filter(needsMark)
      .flatMap((tick) => [
        line(x - 3, toY(tick), x + 3, toY(tick), TICK_LINE),
        text(x - 6, toY(tick) + 4, tickLabel(tick), ENDING_THERE),
      ]),
  ];
}

function drawCurve({ width, toX, toY }: Frame, figure: GraphFigure, formula: Formula, label: string) {
  const polylines = sampleCurve(formula, ...figure.x, ...figure.y).map((polyline) =>
    polyline.map(({ x, y }) => ({ x: toX(x), y: toY(y) })),
  );
  const end = polylines.at(-1)?.at(-1);
  return [
    ...polylines.map((polyline) => element("polyline", { points: pointList(polyline), ...CURVE_LINE })),
    end && label ? labelBeside(width, end, 6, label, ITALIC) : "",
  ];
}

function drawPoint({ width, toX, toY, cross }: Frame, point: GraphFigure["diem"][number]) {
  const [x, y] = [toX(point.x), toY(point.y)];
  const isOffAxes = Math.abs(x - cross.x) > 0.5 && Math.abs(y - cross.y) > 0.5;
  return [
    ...(isOffAxes ? [line(x, y, x, cross.y, GUIDE_LINE), line(x, y, cross.x, y, GUIDE_LINE)] : []),
    element("circle", { cx: x, cy: y, r: 3.5, fill: BLACK }),
    point.nhan ? labelBeside(width, { x, y }, 7, point.nhan) : "",
  ];
}

/** Above and right of the point, or left of it where the picture ends too soon. */
function labelBeside(width: number, { x, y }: Point, gap: number, label: string, style: Attributes = {}) {
  const baseline = Math.max(LABEL_TOP, y - gap);
  const fits = x + gap + CHAR_WIDTH * label.length <= width - LABEL_INSET;
  return fits ? text(x + gap, baseline, label, style) : text(x - gap, baseline, label, { ...ENDING_THERE, ...style });
}

type Attributes = Record<string, string | number>;

const rounded = (pixels: number) => Math.round(pixels * 10) / 10;
const pointList = (points: Point[]) => points.map(({ x, y }) => `${rounded(x)},${rounded(y)}`).join(" ");

function element(name: string, attributes: Attributes, content?: string) {
  const written = Object.entries(attributes)
    .map(([key, value]) => ` ${key}="${typeof value === "number" ? rounded(value) : value}"`)
    .join("");
  return content === undefined ? `<${name}${written}/>` : `<${name}${written}>${content}</${name}>`;
}

const line = (x1: number, y1: number, x2: number, y2: number, style: Attributes) =>
  element("line", { x1, y1, x2, y2, ...style });

const arrowHead = (...corners: Point[]) => element("polygon", { points: pointList(corners), fill: BLACK });

function text(x: number, y: number, words: string, style: Attributes = {}) {
  const escaped = words
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;");
  return element("text", { x, y, ...FONT, ...style }, escaped);
}
