import "./QuestionCard.css";
import { useDeferredValue } from "react";
import { MUC_DO_NAMES } from "#core/base/subjects.ts";
import type { ExamViolationKind, GateViolation } from "#core/exam/gates.ts";
import { formatPoints } from "#core/exam/points.ts";
import type { ChoiceQuestion, ExamQuestion } from "#core/exam/questions.ts";
import { OPTION_LETTERS } from "#core/exam/shuffle.ts";
import type { ExamView } from "#core/exam/view.ts";
import { textMathView } from "../../../artifact/math.tsx";
import { questionFigureView } from "../../../artifact/question-figure.tsx";
import { Button } from "../../../kit/Button.tsx";
import { classes } from "../../../kit/classes.ts";
import { Pill } from "../../../kit/Pill.tsx";
import { repeatGuard } from "../../../shell/key-guards.ts";
import { artifactTexts } from "../../../texts/artifact-texts.ts";
import { dateTimeLabel } from "../../../texts/dates.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";

type Content = {
  exam: ExamView;
  question: ExamQuestion;
  label: string;
  selected: boolean;
  /** Those that name this question. */
  violations: GateViolation[];
  /** A confirmation is on its way. */
  busy: boolean;
  readOnly: boolean;
  onEdit: () => void;
  onConfirm: (violation: GateViolation) => void;
};

/**
 * One question as the teacher reads it, with what the checks have to say about it. Unless it is `inSight`, its content
 * follows when the screen has been drawn: the largest bank opens as quickly as a small one.
 */
export function QuestionCard({ inSight, onSelect, ...content }: Content & { inSight: boolean; onSelect: () => void }) {
  const { question, label, selected } = content;
  const isDue = useDeferredValue(true, inSight);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: from the keyboard, the review and the button "Sửa" select it
    <article
      className="lx-question"
      aria-label={label}
      aria-current={selected || undefined}
      data-question={question.id}
      tabIndex={-1}
      onClick={onSelect}
    >
      {(isDue || inSight) && <CardContent {...content} />}
    </article>
  );
}

function CardContent({ exam, question, label, selected, violations, busy, readOnly, onEdit, onConfirm }: Content) {
  const find = (kind: ExamViolationKind) => violations.find((violation) => violation.kind === kind);
  const flag = find("answer_flag");
  const change = exam.model.verify?.changes.find(({ id }) => id === question.id);

  return (
    <>
      <header className="lx-question__head">
        <div className="lx-question__marks">
          <b>{label}</b>
          <Pill tone="neutral">{question.loai === "tn" ? "Trắc nghiệm" : "Tự luận"}</Pill>
          <Pill tone="brand">{MUC_DO_NAMES[question.mucDo]}</Pill>
          <span className={classes("lx-question__anchor", !question.yccdMa && "lx-question__anchor--missing")}>
            {question.yccdMa ?? "Chưa neo YCCĐ"}
          </span>
          {question.loai === "tl" && <span>{formatPoints(question.diem)} điểm</span>}
          {flag && !flag.acked && <Pill tone="warn">Cần xác nhận đáp án</Pill>}
          {flag?.acked && (
            <Pill tone="good" title={flag.ackedAt ? artifactTexts.acked(dateTimeLabel(flag.ackedAt)) : undefined}>
              Đã xác nhận
            </Pill>
          )}
          {find("options") && <Pill tone="crit">Phương án lỗi</Pill>}
          {find("answer_range") && <Pill tone="crit">Đáp án lỗi</Pill>}
          {change && (
            <Pill tone="teal" title={change.lyDo}>
              Đã đổi khi kiểm chứng
            </Pill>
          )}
        </div>
        <Button
          variant="ghost"
          size="sm"
          leftIcon="edit"
          aria-label={`Sửa ${label}`}
          disabled={readOnly}
          onClick={onEdit}
        >
          Sửa
        </Button>
      </header>
      <p>{textMathView({ text: question.deBai })}</p>
      {question.hinh && questionFigureView({ figure: question.hinh })}
      {question.loai === "tn" ? (
        <Options {...question} />
      ) : (
        <div className="lx-question__guide">
          <b>Hướng dẫn chấm</b>
          {textMathView({ text: question.huongDanCham })}
        </div>
      )}
      {selected && flag && !flag.acked && !readOnly && (
        <Button
          size="sm"
          leftIcon="check"
          busy={busy}
          onKeyDown={repeatGuard}
          onClick={(event) => {
            event.stopPropagation();
            onConfirm(flag);
          }}
        >
          {examScreenTexts.confirmAnswer(label)}
        </Button>
      )}
    </>
  );
}

const Options = ({ phuongAn, dapAn }: ChoiceQuestion) => (
  <ol className="lx-question__options">
    {OPTION_LETTERS.map((letter, index) => (
      <li key={letter} className={index + 1 === dapAn ? "lx-question__right" : undefined}>
        <b>{letter}.</b> {textMathView({ text: phuongAn[index]! })}
        {index + 1 === dapAn && <Pill tone="good">Đáp án đúng</Pill>}
      </li>
    ))}
  </ol>
);
