/** The level and upright lines that a page draws, such as the borders of its tables. */
import type { PDFPageProxy } from "pdfjs-dist";
import { greatest, least } from "../layout/fragments.ts";
import type { Box } from "../read-page.ts";
import type { OpenPdf } from "./open.ts";
import { GraphicsStack, type Matrix, matrixOf, type Operator, pathOf } from "./operators.ts";
import { viewportAsRead } from "./text-runs.ts";

type Point = [x: number, y: number];

/** The renderer's codes for the steps of a path, and by code how many coordinates follow: move, line, two curves, close. */
const MOVE = 0;
const CLOSE = 4;
const COORDINATES = [2, 2, 6, 4, 0];
/** In points. */
const MAX_THICKNESS = 3;
const MIN_LENGTH = 4;
/** A page with more is a map or a plan, and its lines are not worth keeping. */
const MAX_RULES = 10_000;

/** The corners of each piece of a path that has no curve. */
function polygonsOf(path: ArrayLike<number>, [a, b, c, d, e, f]: Matrix) {
  const pieces: { corners: Point[]; curved: boolean }[] = [];
  for (let at = 0; at < path.length; at += 1 + COORDINATES[path[at]!]!) {
    const [step, x, y] = [path[at]!, path[at + 1]!, path[at + 2]!];
    if (step === MOVE || pieces.length === 0) pieces.push({ corners: [], curved: false });
    const piece = pieces.at(-1)!;
    if (step === CLOSE) piece.corners.push(...piece.corners.slice(0, 1));
    else if (COORDINATES[step] === 2) piece.corners.push([a * x + c * y + e, b * x + d * y + f]);
    else piece.curved = true;
  }
  return pieces.filter(({ curved }) => !curved).map(({ corners }) => corners);
}

const boxAround = (points: Point[]): Box => ({
  x0: least(points, ([x]) => x),
  x1: greatest(points, ([x]) => x),
  y0: least(points, ([, y]) => y),
  y1: greatest(points, ([, y]) => y),
});

const isRule = ({ x0, x1, y0, y1 }: Box) =>
  Math.min(x1 - x0, y1 - y0) <= MAX_THICKNESS && Math.max(x1 - x0, y1 - y0) >= MIN_LENGTH;

/** A line is either stroked, or filled as a thin rectangle. They stand on the page as its runs do. */
export function readRules({ operatorNames }: OpenPdf, page: PDFPageProxy, operators: Operator[], turn: number): Box[] {
  const graphics = GraphicsStack({ matrix: matrixOf(viewportAsRead(page, turn).transform) });
  const rules = operators.flatMap((operator) => {
    graphics.follow(operator);
    const painting = operator.name === "constructPath" ? operatorNames.get(operator.args[0] as number) : undefined;
    if (painting === undefined || painting === "endPath") return [];
    const polygons = polygonsOf(pathOf(operator), graphics.state.matrix);
    const sidesOf = (corners: Point[]) => corners.slice(1).map((corner, at) => [corners[at]!, corner]);
    return (/stroke/i.test(painting) ? polygons.flatMap(sidesOf) : polygons).map(boxAround).filter(isRule);
  });
  return rules.length <= MAX_RULES ? rules : [];
}
