/** The blocks of an answer that inform, besides its prose. */
import "./blocks.css";
import { useState } from "react";
import type { Figure } from "#core/artifact/figure.ts";
import type { QuizItem } from "#core/assistant/blocks.ts";
import { QUIZ_LETTERS } from "#core/assistant/quiz-text.ts";
import { textMathView } from "../../artifact/math.tsx";
import { questionFigureView } from "../../artifact/question-figure.tsx";
import { Button } from "../../kit/Button.tsx";
import { Icon } from "../../kit/icons.tsx";
import { inPlace } from "../../kit/in-place.tsx";
import { keyGuard } from "../../shell/key-guards.ts";
import { assistantTexts, factBasis } from "../../texts/assistant-texts.ts";
import { useAssistant } from "../store.ts";

export const AnswerSteps = ({ steps }: { steps: string[] }) => (
  <details className="lx-as-steps" open>
    <summary>
      <Icon name="chevron-right" size={14} />
      Các bước
    </summary>
    <ol>
      {inPlace(steps, (text) => (
        <li>{textMathView({ text })}</li>
      ))}
    </ol>
  </details>
);

/** The teacher can try the question out; the choice is not kept. */
export function QuizCard({ quiz: { cauHoi, phuongAn, dapAn, giaiThich }, n }: { quiz: QuizItem; n: number }) {
  const [picked, setPicked] = useState<number | null>(null);
  return (
    <fieldset className="lx-as-quiz" aria-label={`Câu ${n}`}>
      <p>
        <b>Câu {n}.</b> {textMathView({ text: cauHoi })}
      </p>
      <div className="lx-as-quiz__options">
        {inPlace(phuongAn, (text, place) => (
          <button
            type="button"
            aria-label={text}
            aria-pressed={place === picked}
            data-dung={place === picked ? place === dapAn : undefined}
            onClick={() => setPicked(place)}
          >
            <b aria-hidden="true">{QUIZ_LETTERS[place]}. </b>
            {textMathView({ text })}
          </button>
        ))}
      </div>
      <p className="lx-as-quiz__verdict" role="status">
        {picked !== null && (
          <>
            <b>{picked === dapAn ? "Đúng." : `Chưa đúng. Đáp án ${QUIZ_LETTERS[dapAn]}.`}</b>{" "}
            {textMathView({ text: giaiThich })}
          </>
        )}
      </p>
    </fieldset>
  );
}

export function AnswerFigure({ figure, running }: { figure: Figure; running: boolean }) {
  const hasSlide = useAssistant(({ screen }) => Boolean(screen?.deck));
  const send = useAssistant((store) => store.send);
  return (
    <div className="lx-as-figure">
      {questionFigureView({ figure })}
      {hasSlide && !running && (
        <Button
          variant="secondary"
          size="sm"
          leftIcon="slides"
          onKeyDown={keyGuard}
          onClick={() => send(assistantTexts.insertFigure, { hinh: figure })}
        >
          Chèn vào slide
        </Button>
      )}
    </div>
  );
}

/** As it stays in the conversation; it is answered on the card above the composer. */
export const AskedBack = ({ cau, chon }: { cau: string; chon: string[] }) => (
  <div className="lx-as-ask-text">
    <p>{textMathView({ text: cau })}</p>
    <ul>
      {inPlace(chon, (option) => (
        <li>{textMathView({ text: option })}</li>
      ))}
    </ul>
  </div>
);

/** The model only names a fact: its `text` is the one that this machine sent, or none. */
export const FactView = ({ factId, text }: { factId: string; text: string | undefined }) =>
  text === undefined ? (
    <p className="lx-as-unchecked">
      <b>Chưa đối chiếu</b> <code>{factId}</code>
    </p>
  ) : (
    <div className="lx-as-tier1">
      <b className="lx-as-tier__label">
        <Icon name="check" size={14} />
        Tại máy
      </b>
      <p>{textMathView({ text })}</p>
      <small>{factBasis(factId)}</small>
    </div>
  );

export const Proposal = ({ text }: { text: string }) => (
  <div className="lx-as-tier3">
    <b className="lx-as-tier__label">
      <Icon name="edit" size={14} />
      {assistantTexts.proposal}
    </b>
    <p>{textMathView({ text })}</p>
  </div>
);
