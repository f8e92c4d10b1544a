/** Figures as they are printed: a small table stays a table, every other kind becomes a picture. */
import type { Figure, TableFigure } from "#core/artifact/figure.ts";
import { renderFigure } from "#core/artifact/figures/render.ts";
import { MAX_PRINT_FIGURE_SVG, type PrintBlock } from "#core/artifact/print-document.ts";
import { cell, row, splitPercent, table, textToInlines } from "./nodes.ts";

/** Figures are drawn for the screen; on paper they are this much smaller. */
const PRINT_SCALE = 0.6;

const printedSize = (drawn: number, min: number, max: number) =>
  Math.min(max, Math.max(min, Math.round(drawn * PRINT_SCALE)));

/** The last cell of a short row fills the rest of the width. */
function figureTable({ dong }: TableFigure) {
  const columns = Math.max(...dong.map((texts) => texts.length));
  const rows = dong.map((texts) =>
    row(texts.map((text, at) => cell(textToInlines(text), [], at === texts.length - 1 ? columns - at : 1))),
  );
  return table(["figure"], splitPercent(columns), 1, rows);
}

/** One block, or none when there is no figure or it cannot be drawn. */
export function figureBlocks(figure: Figure | null | undefined, alt = "Hình"): PrintBlock[] {
  if (!figure) return [];
  if (figure.kieu === "bang") return [figureTable(figure)];
  const drawn = renderFigure(figure, { largeText: true });
  if (!drawn || drawn.svg.length > MAX_PRINT_FIGURE_SVG) return [];
  return [{ t: "figure", svg: drawn.svg, w: printedSize(drawn.w, 40, 680), h: printedSize(drawn.h, 20, 900), alt }];
}
