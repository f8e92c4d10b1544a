import { sameData } from "#core/artifact/fingerprint.ts";
import { MUC_DO_LEVELS, MUC_DO_NAMES } from "#core/base/subjects.ts";
import { QUIZ_MAX, QUIZ_PRESETS, type QuizCounts } from "#core/teach/setup.ts";
import { isQuizInRange, quizTotal } from "#core/teach/setup-rules.ts";
import { Card } from "../../kit/Card.tsx";
import { Chip } from "../../kit/Chip.tsx";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { CountInput } from "../CountInput.tsx";
import { PrefilledMark } from "./ScopeCard.tsx";

/** How many quiz questions of each level a deck is to have. */
export function QuizAllocation({
  quiz,
  disabled,
  prefilled,
  onChange,
}: {
  quiz: QuizCounts;
  disabled: boolean;
  prefilled: boolean;
  onChange: (quiz: QuizCounts) => void;
}) {
  const totalText = teachTexts.quizTotal(quizTotal(quiz));
  return (
    <Card
      title="Phân bổ câu quiz theo mức"
      headingLevel={3}
      collapsible
      defaultOpen={!isQuizInRange(quiz)}
      summary={totalText}
      subtitle={prefilled && <PrefilledMark />}
    >
      <div className="lx-teach-form__row">
        {MUC_DO_LEVELS.map((level, index) => (
          <CountInput
            key={level}
            label={MUC_DO_NAMES[level]}
            max={QUIZ_MAX}
            disabled={disabled}
            value={quiz[index]!}
            onCount={(count) => onChange(quiz.with(index, count) as QuizCounts)}
          />
        ))}
      </div>
      <fieldset className="lx-quiz__presets" aria-label="Đặt nhanh">
        {QUIZ_PRESETS.map((preset) => (
          <Chip
            key={preset.total}
            selected={sameData(preset.quiz, quiz)}
            disabled={disabled}
            onClick={() => onChange([...preset.quiz])}
          >
            {preset.total} câu
          </Chip>
        ))}
        <p>{totalText}</p>
      </fieldset>
      {!isQuizInRange(quiz) && (
        <p className="ui-field__hint ui-field__hint--error">{teachCheckTexts.quizRange(quizTotal(quiz))}</p>
      )}
    </Card>
  );
}
