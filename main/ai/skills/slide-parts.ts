/** The skills that write the knowledge part and the practice part of a slide deck, as data without markup. */
import { sum } from "#core/base/lists.ts";
import { MUC_DO_LEVELS } from "#core/base/subjects.ts";
import {
  SLIDE_KNOWLEDGE_HEADER,
  SLIDE_PRACTICE_HEADER,
  type SlideKnowledgeFrame,
  SlideKnowledgeInput,
  SlideKnowledgeOutput,
  SlideKnowledgeOutputG1,
  type SlidePracticeFrame,
  SlidePracticeInput,
  SlidePracticeOutput,
  SlidePracticeOutputG1,
} from "#core/teach/slide-skills.ts";
import type { SkillSpec } from "./skill-spec.ts";
import { problemList, textGuard, withoutPictures } from "./text-guard.ts";
import { lessonHeaderLines, levelCounts, machineLine, outcomeIds, turnText } from "./turn-lines.ts";

/**
 * States the group count and the slide range twice: in Vietnamese lines for reading and once more
 * in the machine line that closes the turn. Both come from the same input, so they cannot
 * disagree; a new figure needs a place in each.
 */
function renderSlideKnowledgeTurn(input: SlideKnowledgeInput) {
  const { min, max } = input.soSlide;
  return turnText(
    SLIDE_KNOWLEDGE_HEADER,
    ...lessonHeaderLines(input),
    `Số nhóm kiến thức: ${input.soNhom} (bằng số cụm câu hỏi nhanh của bộ slide).`,
    `Số slide kiến thức của mọi nhóm cộng lại: từ ${min} đến ${max}.`,
    machineLine<SlideKnowledgeFrame>({ soNhom: input.soNhom, soSlide: { min, max }, yccd: outcomeIds(input) }),
  );
}

/**
 * Generations 1 and 2 keep the g1 prompt and contract; from 3 on the edition replaces both. The
 * edition brings no check of its own, so this one judges either answer. It wants exactly `soNhom`
 * groups: with 4 asked for, 3 or 5 give "nhom".
 */
export const slideKnowledgeSkill: SkillSpec<SlideKnowledgeInput, SlideKnowledgeOutput> = {
  skillId: "k12.slide.knowledge",
  promptFile: "k12.slide.knowledge.g1.md",
  inputContract: SlideKnowledgeInput,
  outputContract: SlideKnowledgeOutputG1,
  editions: [{ fromGeneration: 3, promptFile: "k12.slide.knowledge.md", outputContract: SlideKnowledgeOutput }],
  renderUserTurn: (input) => ({ text: renderSlideKnowledgeTurn(input) }),
  checkOutput: ({ soNhom }, output) =>
    problemList(output.nhom.length !== soNhom && "nhom", ...textGuard(withoutPictures(output))),
};

/**
 * The labelled line leaves out levels without questions, while the machine line keeps their zeros,
 * so that the position still tells the level. Counts that begin 3, 0, 2 name only the first and
 * third level.
 */
const renderSlidePracticeTurn = (input: SlidePracticeInput) =>
  turnText(
    SLIDE_PRACTICE_HEADER,
    ...lessonHeaderLines(input),
    `Câu hỏi nhanh: ${levelCounts(input.quiz)} (${sum(input.quiz)} câu).`,
    machineLine<SlidePracticeFrame>({ quiz: input.quiz, yccd: outcomeIds(input) }),
  );

/**
 * Pictures are taken out before the text rules run, since their data is not prose. A table without
 * rows passes; one row with more or fewer cells than `cot` is enough for "tomTat.bang".
 */
function checkSlidePractice(input: SlidePracticeInput, output: SlidePracticeOutput) {
  // Counts in the order of MUC_DO_LEVELS, because the counts asked for are compared by position.
  // If 3 and 2 were asked for and 2 and 3 written, the total of 5 fits but "quiz.mucDo" is
  // reported.
  const written = MUC_DO_LEVELS.map((level) => output.quiz.filter(({ mucDo }) => mucDo === level).length);
  return problemList(
    written.some((count, index) => count !== input.quiz[index]) && "quiz.mucDo",
    output.tomTat.some(({ bang }) => bang.hang.some((row) => row.length !== bang.cot.length)) && "tomTat.bang",
    ...textGuard(withoutPictures(output)),
  );
}

export const slidePracticeSkill: SkillSpec<SlidePracticeInput, SlidePracticeOutput> = {
  skillId: "k12.slide.practice",
  promptFile: "k12.slide.practice.g1.md",
  inputContract: SlidePracticeInput,
  outputContract: SlidePracticeOutputG1,
  editions: [{ fromGeneration: 3, promptFile: "k12.slide.practice.md", outputContract: SlidePracticeOutput }],
  renderUserTurn: (input) => ({ text: renderSlidePracticeTurn(input) }),
  checkOutput: checkSlidePractice,
};
