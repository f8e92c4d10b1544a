/** Draws the graph of up to three functions as a textbook does: black on white, with grid, arrows and marked points. */
import { clamp } from "../../base/numbers.ts";
import type { AxisRange, GraphFigure } from "../figure.ts";
import { type Point, sampleCurve } from "./curve.ts";
import { parseFormula } from "./formula.ts";
import { CHAR_WIDTH, LABEL_INSET, LabelPlaces, LETTER_HEIGHT, type Place } from "./label-places.ts";

/** An SVG and its size in pixels. */
export type RenderedFigure = { svg: string; w: number; h: number };

export const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

const WIDTH = 480;
/** On a sheet this narrow the letters, which keep their size, are half as large again beside the curves. */
const NARROW_WIDTH = 320;
const MIN_HEIGHT = 200;
const MAX_HEIGHT = 520;
const MARGIN = 28;
/** Labels stay below this baseline. */
const LABEL_TOP = 14;
/** A curve's name is tried at every so many of its points: close to them, then beyond the labels there. */
const NAME_STRIDE = 8;
const NAME_GAPS = [6, 22];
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
/** Lies under a label that found no place off the lines. It is a text of its own, as SVG 1.1 has no order of painting. */
const RIM = { stroke: "#ffffff", "stroke-width": 3, "stroke-linejoin": "round" };
const ITALIC = { "font-style": "italic" };

/** `largeText` is for a picture that will be scaled down. */
export type PlotOptions = { largeText?: boolean };

/** Null when a formula cannot be read or a range is empty. */
export function plotToSvg(figure: GraphFigure, { largeText = false }: PlotOptions = {}): RenderedFigure | null {
  const formulas = figure.ham.map(({ f }) => parseFormula(f));
  if (!formulas.every((formula) => formula !== null) || !isRange(figure.x) || !isRange(figure.y)) return null;

  const frame = frameOf(figure, largeText);
  const size = { width: frame.width, height: frame.height };
  const inPixels = ({ x, y }: Point) => ({ x: frame.toX(x), y: frame.toY(y) });
  const curves = formulas.map((formula) =>
    sampleCurve(formula, ...figure.x, ...figure.y).map((polyline) => polyline.map(inPixels)),
  );
  const points = figure.diem
    .filter(({ x, y }) => isWithin(x, figure.x) && isWithin(y, figure.y))
    .map((point) => ({ ...point, ...inPixels(point) }));
  const guides = points.flatMap((point) => guidesOf(frame, point));
  const label = Labels(LabelPlaces(size, [...axesOf(frame), ...curves.flat(), ...guides]));
  const content = [
    element("rect", { x: 0, y: 0, ...size, fill: "#ffffff" }),
    ...drawGrid(frame),
    ...drawAxes(frame),
    ...guides.map(([from, to]) => line(from.x, from.y, to.x, to.y, GUIDE_LINE)),
    ...curves.flat().map((polyline) => element("polyline", { points: pointList(polyline), ...CURVE_LINE })),
    ...nameAxes(frame, figure, label),
    ...drawTicks(frame, label),
    nameOrigin(frame, label),
    ...points.flatMap(({ x, y, nhan }) => [
      element("circle", { cx: x, cy: y, r: 3.5, fill: BLACK }),
      nhan ? label(nhan, around({ x, y }, 7)) : "",
    ]),
    ...curves.map((polylines, index) => nameCurve(polylines, figure.ham[index]!.nhan, label)),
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

type Segment = [Point, Point];

const axesOf = ({ cross: { x, y }, width, left, bottom }: Frame): Segment[] => [
  [
    { x: left, y },
    { x: width - 8, y },
  ],
  [
    { x, y: bottom },
    { x, y: 8 },
  ],
];

function drawAxes(frame: Frame) {
  const {
    width,
    cross: { x, y },
  } = frame;
  return [
    ...axesOf(frame).map(([from, to]) => line(from.x, from.y, to.x, to.y, AXIS_LINE)),
    arrowHead({ x: width - 3, y }, { x: width - 13, y: y - 4 }, { x: width - 13, y: y + 4 }),
    arrowHead({ x, y: 3 }, { x: x - 4, y: 13 }, { x: x + 4, y: 13 }),
  ];
}

function nameAxes({ width, cross: { x, y } }: Frame, { trucX, trucY }: GraphFigure, label: Labels) {
  const [xName, yName] = [trucX || "x", trucY || "y"];
  const styleOf = (name: string) => (/^[A-Za-z]$/.test(name) ? ITALIC : {});
  return [
    label(xName, [{ x: width - LABEL_INSET, y: y - 8, anchor: "end" }], styleOf(xName)),
    label(yName, around({ x, y: LABEL_TOP }, 8), styleOf(yName)),
  ];
}

/** After the numbers, for it is "O" that gives way: a number that did would seem to belong to the other axis. */
function nameOrigin({ cross: { x, y }, showsOrigin }: Frame, label: Labels) {
  const places = [
    { x: x - 11, y: y + 14 },
    { x: x - 14, y: y + 4 },
    { x: x + 4, y: y + 14 },
  ];
  return showsOrigin ? label("O", places) : "";
}

function drawTicks({ xTicks, yTicks, toX, toY, cross, showsOrigin }: Frame, label: Labels) {
  const needsMark = (tick: number) => tick !== 0 || !showsOrigin;
  const spacing = toX(xTicks[1] ?? 0) - toX(xTicks[0] ?? 0);
  return [
    ...xTicks.filter(needsMark).flatMap((tick) => {
      const [x, y, number] = [toX(tick), cross.y + 16, tickLabel(tick)];
      // On a crowded axis, a number that steps aside would seem to belong to the next mark.
      const hasRoom = spacing >= 2 * (CHAR_WIDTH * number.length + LABEL_INSET);
      const aside: Place[] = hasRoom
        ? [
            { x: x + 3, y },
            { x: x - 3, y, anchor: "end" },
          ]
        : [];
      return [
        line(x, cross.y - 3, x, cross.y + 3, TICK_LINE),
        label(number, [{ x, y, anchor: "middle" }, ...aside, { x, y: cross.y - 7, anchor: "middle" }]),
      ];
    }),
    ...yTicks.filter(needsMark).flatMap((tick) => {
      const [x, y] = [cross.x, toY(tick)];
      const places: Place[] = [
        { x: x - 6, y: y + 4, anchor: "end" },
        { x: x + 6, y: y + 4 },
        { x: x - 6, y: y - 2, anchor: "end" },
      ];
      return [line(x - 3, y, x + 3, y, TICK_LINE), label(tickLabel(tick), places)];
    }),
  ];
}

/** At the curve's end, or as little back along it as there is room. */
function nameCurve(polylines: Point[][], name: string, label: Labels) {
  const backwards = polylines
    .flat()
    .toReversed()
    .filter((_, at) => at % NAME_STRIDE === 0);
  const places = NAME_GAPS.flatMap((gap) => backwards.flatMap((point) => cornersOf(point, gap)));
  return name && places.length > 0 ? label(name, places, ITALIC) : "";
}

/** The dashed lines from a point to both axes, unless it lies on one. */
function guidesOf({ cross }: Frame, { x, y }: Point): Segment[] {
  const isOffAxes = Math.abs(x - cross.x) > 0.5 && Math.abs(y - cross.y) > 0.5;
  return isOffAxes
    ? [
        [
          { x, y },
          { x, y: cross.y },
        ],
        [
          { x, y },
          { x: cross.x, y },
        ],
      ]
    : [];
}

const leftAndRight = (x: number, gap: number, baseline: number): Place[] => [
  { x: x + gap, y: baseline },
  { x: x - gap, y: baseline, anchor: "end" },
];
const aboveAndBelow = (y: number, gap: number) => [Math.max(LABEL_TOP, y - gap), y + gap + LETTER_HEIGHT];

const cornersOf = ({ x, y }: Point, gap: number) =>
  aboveAndBelow(y, gap).flatMap((baseline) => leftAndRight(x, gap, baseline));

/** At a point's corners; else straight above, below or beside it, where two lines cross in it. */
const around = ({ x, y }: Point, gap: number): Place[] => [
  ...cornersOf({ x, y }, gap),
  ...aboveAndBelow(y, 2 * gap).map((baseline): Place => ({ x, y: baseline, anchor: "middle" })),
  ...leftAndRight(x, 2 * gap, y + LETTER_HEIGHT / 2),
];

/** Draws each label at the best of its places. */
function Labels(choose: LabelPlaces) {
  return (words: string, places: Place[], style: Attributes = {}) => {
    const { x, y, anchor, isFree } = choose(words, places);
    const look = { ...(anchor && { "text-anchor": anchor }), ...style };
    return (isFree ? "" : text(x, y, words, { ...look, ...RIM })) + text(x, y, words, look);
  };
}
type Labels = ReturnType<typeof Labels>;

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
