/** The level and upright lines that a page draws, such as the borders of its tables. */
import type { PDFPageProxy } from "pdfjs-dist";
import { greatest, least } from "../layout/fragments.ts";
import type { Box } from "../read-page.ts";
import type { OpenPdf } from "./open.ts";
import { GraphicsStack, type Matrix, matrixOf, type Operator, pathOf } from "./operators.ts";
import { PICTURE_OPERATORS } from "./pictures.ts";
import { viewportAsRead } from "./text-runs.ts";

type Point = [x: number, y: number];

/** The renderer's codes for the steps of a path, and by code how many coordinates follow: move, line, two curves, close. */
const MOVE = 0;
const CLOSE = 4;
const COORDINATES = [2, 2, 6, 4, 0];
/** In points. */
const MAX_THICKNESS = 3;
const MIN_LENGTH = 4;
/** The dots or dashes of one line are no longer, no further apart, and no fewer. */
const DASHES = { maxLength: 12, maxGap: 6, minCount: 3 };
/** A page with more is a map or a plan, and its lines are not worth keeping. */
const MAX_RULES = 10_000;

const placed = ([a, b, c, d, e, f]: Matrix, x: number, y: number): Point => [a * x + c * y + e, b * x + d * y + f];

/** The corners of each piece of a path; of a curve, its end. */
function piecesOf(path: ArrayLike<number>, matrix: Matrix) {
  const pieces: { corners: Point[]; curved: boolean }[] = [];
  for (let at = 0; at < path.length; at += 1 + COORDINATES[path[at]!]!) {
    const step = path[at]!;
    if (step === MOVE || pieces.length === 0) pieces.push({ corners: [], curved: false });
    const [piece, count] = [pieces.at(-1)!, COORDINATES[step]!];
    if (step === CLOSE) piece.corners.push(...piece.corners.slice(0, 1));
    else piece.corners.push(placed(matrix, path[at + count - 1]!, path[at + count]!));
    piece.curved ||= count > 2;
  }
  return pieces;
}

const boxAround = (points: Point[]): Box => ({
  x0: least(points, ([x]) => x),
  x1: greatest(points, ([x]) => x),
  y0: least(points, ([, y]) => y),
  y1: greatest(points, ([, y]) => y),
});

const thicknessOf = ({ x0, x1, y0, y1 }: Box) => Math.min(x1 - x0, y1 - y0);
const lengthOf = ({ x0, x1, y0, y1 }: Box) => Math.max(x1 - x0, y1 - y0);
const transposed = ({ x0, x1, y0, y1 }: Box): Box => ({ x0: y0, x1: y1, y0: x0, y1: x1 });

/** A line, or a piece of one, is stroked, filled as a thin rectangle or a round dot, or painted as a picture. */
function shapesOf(operator: Operator, matrix: Matrix, { operatorNames }: OpenPdf): Box[] {
  if (PICTURE_OPERATORS.includes(operator.name) || operator.name === "paintSolidColorImageMask") {
    return [boxAround([0, 1].flatMap((x) => [placed(matrix, x, 0), placed(matrix, x, 1)]))];
  }
  const painting = operator.name === "constructPath" ? operatorNames.get(operator.args[0] as number) : undefined;
  if (painting === undefined || painting === "endPath") return [];
  return piecesOf(pathOf(operator), matrix).flatMap(({ corners, curved }) => {
    if (curved) return [boxAround(corners)].filter((dot) => lengthOf(dot) <= MAX_THICKNESS);
    const sides = () => corners.slice(1).map((corner, at) => boxAround([corners[at]!, corner]));
    return /stroke/i.test(painting) ? sides() : boxAround(corners);
  });
}

/** The level lines that dots or dashes make. */
function joinDashes(shapes: Box[]) {
  const dashes = shapes.filter(({ x0, x1, y0, y1 }) => x1 - x0 <= DASHES.maxLength && y1 - y0 <= MAX_THICKNESS);
  return [...Map.groupBy(dashes, ({ y0, y1 }) => Math.round(y0 + y1)).values()].flatMap((level) => {
    const lines: { box: Box; count: number }[] = [];
    for (const dash of level.sort((a, b) => a.x0 - b.x0)) {
      if (dash.x0 - (lines.at(-1)?.box.x1 ?? Number.NEGATIVE_INFINITY) > DASHES.maxGap)
        lines.push({ box: { ...dash }, count: 0 });
      const line = lines.at(-1)!;
      line.box.x1 = Math.max(line.box.x1, dash.x1);
      line.count += 1;
    }
    return lines
      .filter(({ box, count }) => count >= DASHES.minCount && box.x1 - box.x0 > DASHES.maxLength)
      .map(({ box }) => box);
  });
}

/** They stand on the page as its runs do. */
export function readRules(pdf: OpenPdf, page: PDFPageProxy, operators: Operator[], turn: number): Box[] {
  const graphics = GraphicsStack({ matrix: matrixOf(viewportAsRead(page, turn).transform) });
  const thin = operators.flatMap((operator) => {
    graphics.follow(operator);
    return shapesOf(operator, graphics.state.matrix, pdf).filter((shape) => thicknessOf(shape) <= MAX_THICKNESS);
  });
  const rules = [
    ...thin.filter((shape) => lengthOf(shape) >= MIN_LENGTH),
    ...joinDashes(thin),
    ...joinDashes(thin.map(transposed)).map(transposed),
  ];
  return rules.length <= MAX_RULES ? rules : [];
}
