/** The setup in a few lines, for the teacher to look over before the AI begins. */
import { truncateText } from "#core/base/plain-text.ts";
import { MUC_DO_LEVELS, MUC_DO_NAMES } from "#core/base/subjects.ts";
import type { QuizCounts } from "#core/teach/setup.ts";
import { quizTotal } from "#core/teach/setup-rules.ts";
import { teachName } from "../../screens/jobs/job-status.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { scopeText, type TeachView } from "../view.ts";

const WISH_SHOWN = 140;

function quizText(quiz: QuizCounts) {
  const levels = MUC_DO_LEVELS.filter((level) => quiz[level - 1]).map(
    (level) => `${quiz[level - 1]} ${MUC_DO_NAMES[level].toLowerCase()}`,
  );
  return `${quizTotal(quiz)} câu${levels.length > 0 ? `: ${levels.join(", ")}` : ""}`;
}

export function confirmFacts(view: TeachView, templateLabel: string) {
  const wish = view.model.setup.ghiChu.trim();
  const shortWish = wish.length > WISH_SHOWN ? `${truncateText(wish, WISH_SHOWN).trimEnd()}…` : wish;
  return [
    { label: teachTexts.factScope, value: scopeText(view.model.setup) },
    { label: teachTexts.factName, value: teachName(view) },
    ...(view.kind === "deck"
      ? [
          { label: teachTexts.factQuiz, value: quizText(view.model.setup.quiz) },
          { label: teachTexts.lookTitle, value: templateLabel },
        ]
      : [{ label: teachTexts.factDuration, value: teachTexts.duration }]),
    ...(wish ? [{ label: teachTexts.wishLabel, value: shortWish }] : []),
  ];
}
