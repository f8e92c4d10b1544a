/** The figure of a question or of a lesson's activity, on the screen. */
import "./question-figure.css";
import { memo } from "react";
import type { Figure, TableFigure } from "#core/artifact/figure.ts";
import { describeFigure, renderFigure } from "#core/artifact/figures/render.ts";
import { svgDataUrl } from "#render/markup.ts";
import { inPlace } from "../kit/in-place.tsx";
import { textMathView } from "./math.tsx";

const QuestionFigure = memo(
  ({ figure }: { figure: Figure }) => (
    <figure className="lx-ex-fig" aria-label="Hình của câu">
      {figure.kieu === "bang" ? table(figure) : picture(figure)}
    </figure>
  ),
  // Every reload brings the same figure as a new record; it is drawn once.
  (before, after) => JSON.stringify(before) === JSON.stringify(after),
);

const table = ({ dong }: TableFigure) => (
  <table className="lx-ex-fig-table">
    <tbody>
      {inPlace(dong, (texts, row) => (
        <tr>
          {inPlace(texts, (text) =>
            row === 0 ? <th scope="col">{textMathView({ text })}</th> : <td>{textMathView({ text })}</td>,
          )}
        </tr>
      ))}
    </tbody>
  </table>
);

function picture(figure: Exclude<Figure, TableFigure>) {
  const drawn = renderFigure(figure);
  return (
    drawn && (
      <img
        className="lx-ex-fig-img"
        alt={figure.moTa || describeFigure(figure)}
        width={drawn.w}
        height={drawn.h}
        src={svgDataUrl(drawn.svg)}
      />
    )
  );
}

export const questionFigureView = ({ figure }: { figure: Figure }) => <QuestionFigure figure={figure} />;
