/** Stands in place of a question's card and edits a copy of it. */
import "./QuestionEditor.css";
import type { ComponentProps } from "react";
import { isBlank } from "#core/base/plain-text.ts";
import { MUC_DO_LEVELS, MUC_DO_NAMES, type MucDo } from "#core/base/subjects.ts";
import {
  type ChoiceQuestion,
  type ExamQuestion,
  MAX_GUIDE_LENGTH,
  MAX_OPTION_LENGTH,
  MAX_STEM_LENGTH,
  type OptionNumber,
} from "#core/exam/questions.ts";
import type { MatrixRow } from "#core/exam/setup.ts";
import { OPTION_LETTERS } from "#core/exam/shuffle.ts";
import type { ExamView } from "#core/exam/view.ts";
import { textMathView } from "../../../artifact/math.tsx";
import { questionFigureView } from "../../../artifact/question-figure.tsx";
import { savesOf } from "../../../artifact/saves.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { Select } from "../../../kit/Select.tsx";
import { Textarea } from "../../../kit/Textarea.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { bringIntoView, focusIfIdle } from "../../../shell/focus.ts";
import { useCommandAction } from "../../../shell/use-command-action.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { useQuestionDraft } from "./question-draft.ts";

const NAMES_A_FIGURE = /hình|bảng|đồ thị|biểu đồ|sơ đồ/i;

export function QuestionEditor({
  exam,
  question,
  label,
  onSaved,
  onCancel,
}: {
  exam: ExamView;
  question: ExamQuestion;
  label: string;
  onSaved: () => void;
  onCancel: () => void;
}) {
  const { copy, setCopy, noteSent, takeSaved, discard } = useQuestionDraft(exam, question);
  const { busy, error, run } = useCommandAction();
  const lostFigure = question.hinh !== null && copy.hinh === null && NAMES_A_FIGURE.test(copy.deBai);
  const isComplete = !isBlank(copy.deBai) && (copy.loai === "tn" || !isBlank(copy.huongDanCham));

  async function save() {
    noteSent();
    const reply = await run(() =>
      savesOf(exam.artifact).send(exam.version, (base) => callCommand("saveQuestion", { ...base, question: copy })),
    );
    if (reply?.ok && takeSaved(copy, reply.data)) onSaved();
  }

  function cancel() {
    discard();
    onCancel();
  }

  return (
    <fieldset ref={bringIntoView} className="lx-question-editor">
      <legend>Sửa {label}</legend>
      {exam.version.status === "approved" && <Banner tone="info">{examScreenTexts.approvedEditNote}</Banner>}
      <MathField
        label="Đề bài"
        ref={focusIfIdle}
        rows={3}
        maxLength={MAX_STEM_LENGTH}
        hint={lostFigure && examScreenTexts.figureRemovedHint}
        text={copy.deBai}
        onText={(deBai) => setCopy({ ...copy, deBai })}
      />
      {copy.hinh && (
        <div className="lx-question-editor__figure">
          {questionFigureView({ figure: copy.hinh })}
          <Button variant="secondary" size="sm" onClick={() => setCopy({ ...copy, hinh: null })}>
            Xoá hình
          </Button>
        </div>
      )}
      {copy.loai === "tn" ? (
        <OptionFields question={copy} onChange={setCopy} />
      ) : (
        <MathField
          label="Hướng dẫn chấm"
          rows={4}
          maxLength={MAX_GUIDE_LENGTH}
          text={copy.huongDanCham}
          onText={(huongDanCham) => setCopy({ ...copy, huongDanCham })}
        />
      )}
      <PlaceFields matrix={exam.model.setup.matrix} question={copy} onChange={setCopy} />
      <div className="lx-question-editor__actions">
        <Button busy={busy} disabled={!isComplete} onClick={save}>
          Lưu
        </Button>
        <Button variant="secondary" aria-disabled={busy} onClick={cancel}>
          Huỷ
        </Button>
        {error && <Banner tone="error">{error}</Banner>}
      </div>
    </fieldset>
  );
}

/** A text with formulas, and under it the text as it will read. */
const MathField = ({
  text,
  onText,
  ...field
}: ComponentProps<typeof Textarea> & { text: string; onText: (text: string) => void }) => (
  <div>
    <Textarea {...field} spellCheck={false} value={text} onChange={({ target }) => onText(target.value)} />
    {!isBlank(text) && textMathView({ text, className: "lx-question-editor__preview" })}
  </div>
);

const OptionFields = ({
  question,
  onChange,
}: {
  question: ChoiceQuestion;
  onChange: (question: ChoiceQuestion) => void;
}) => (
  <div className="lx-question-editor__options">
    {OPTION_LETTERS.map((letter, index) => (
      <MathField
        key={letter}
        label={`Phương án ${letter}`}
        rows={1}
        maxLength={MAX_OPTION_LENGTH}
        text={question.phuongAn[index]!}
        onText={(text) =>
          onChange({ ...question, phuongAn: question.phuongAn.with(index, text) as ChoiceQuestion["phuongAn"] })
        }
      />
    ))}
    <Select
      label="Đáp án đúng"
      value={question.dapAn ?? ""}
      options={[
        { value: "", label: "Chưa chọn" },
        ...OPTION_LETTERS.map((label, index) => ({ value: String(index + 1), label })),
      ]}
      onChange={({ target }) => onChange({ ...question, dapAn: (Number(target.value) || null) as OptionNumber | null })}
    />
  </div>
);

/** Where in the matrix the question stands, and which outcome it measures. */
function PlaceFields({
  matrix,
  question,
  onChange,
}: {
  matrix: MatrixRow[];
  question: ExamQuestion;
  onChange: (question: ExamQuestion) => void;
}) {
  const { row, mucDo, yccdMa } = question;
  const outcomesOf = (key: string) => matrix.find((topic) => topic.key === key)?.yccd ?? [];
  const holdsAnchor = (key: string) => outcomesOf(key).some(({ ma }) => ma === yccdMa);
  return (
    <div className="lx-question-editor__place">
      <Select
        label="Mức độ"
        value={mucDo}
        options={MUC_DO_LEVELS.map((level) => ({ value: String(level), label: MUC_DO_NAMES[level] }))}
        onChange={({ target }) => onChange({ ...question, mucDo: Number(target.value) as MucDo })}
      />
      <Select
        label="Chủ đề"
        value={row}
        options={matrix.map(({ key, chuDe }) => ({ value: key, label: chuDe }))}
        onChange={({ target }) =>
          onChange({ ...question, row: target.value, yccdMa: holdsAnchor(target.value) ? yccdMa : null })
        }
      />
      <Select
        label="YCCĐ neo"
        value={yccdMa ?? ""}
        options={[
          { value: "", label: "Không neo" },
          ...outcomesOf(row).map(({ ma, text }) => ({ value: ma, label: `${ma} ${text}` })),
          ...(yccdMa && !holdsAnchor(row) ? [{ value: yccdMa, label: yccdMa }] : []),
        ]}
        onChange={({ target }) => onChange({ ...question, yccdMa: target.value || null })}
      />
    </div>
  );
}
