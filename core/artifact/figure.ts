/**
 * Figures as the AI skills draw them, the store keeps them and the interface shows them: in exam questions, lesson
 * activities, assistant answers and slide edits.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";

/** The longest SVG text of a drawing. */
export const MAX_FIGURE_SVG = 12_000;

/** Of lists in items, of texts in UTF-16 units. What the AI writes is cut to these. */
export const FIGURE_LIMITS = {
  description: 300,
  rows: 12,
  columns: 8,
  cell: 200,
  functions: 3,
  functionLabel: 40,
  points: 8,
  pointLabel: 20,
  axisName: 16,
} as const;

const description = Utf16Text(0, FIGURE_LIMITS.description);

const Coordinate = z.number().min(-1000).max(1000);

/** The visible range of an axis, from its lower to its upper end. */
export const AxisRange = z
  .tuple([Coordinate, Coordinate])
  .refine(([from, to]) => from < to, "cận dưới phải nhỏ hơn cận trên");
export type AxisRange = z.infer<typeof AxisRange>;

export const TableFigure = z.strictObject({
  kieu: z.literal("bang"),
  /** The first row is the heading; rows may differ in length. */
  dong: z
    .array(z.array(Utf16Text(0, FIGURE_LIMITS.cell)).min(1).max(FIGURE_LIMITS.columns))
    .min(1)
    .max(FIGURE_LIMITS.rows),
  moTa: description,
});
export type TableFigure = z.infer<typeof TableFigure>;

export const GraphFigure = z.strictObject({
  kieu: z.literal("do_thi"),
  ham: z
    .array(
      z.strictObject({
        /** A formula in the variable x. */
        f: Utf16Text(1, 120),
        nhan: Utf16Text(0, FIGURE_LIMITS.functionLabel),
      }),
    )
    .min(1)
    .max(FIGURE_LIMITS.functions),
  x: AxisRange,
  y: AxisRange,
  diem: z
    .array(z.strictObject({ x: Coordinate, y: Coordinate, nhan: Utf16Text(0, FIGURE_LIMITS.pointLabel) }))
    .max(FIGURE_LIMITS.points),
  /** Names of the axes; without them, x and y. */
  trucX: Utf16Text(0, FIGURE_LIMITS.axisName).optional(),
  trucY: Utf16Text(0, FIGURE_LIMITS.axisName).optional(),
  moTa: description,
});
export type GraphFigure = z.infer<typeof GraphFigure>;

export const DrawingFigure = z.strictObject({
  kieu: z.literal("svg"),
  svg: Utf16Text(1, MAX_FIGURE_SVG),
  moTa: description,
});
export type DrawingFigure = z.infer<typeof DrawingFigure>;

/** `moTa` says in words what the figure shows. */
export const Figure = z.discriminatedUnion("kieu", [TableFigure, GraphFigure, DrawingFigure]);
export type Figure = z.infer<typeof Figure>;
