/** The skills that write the body of a lesson plan, and review a finished plan. */
import { sum } from "#core/base/lists.ts";
import { REVIEW_CRITERIA } from "#core/teach/lesson-model.ts";
import {
  LESSON_BODY_HEADER,
  LESSON_REVIEW_HEADER,
  type LessonBodyFrame,
  LessonBodyInput,
  LessonBodyOutput,
  LessonBodyOutputG1,
  LessonBodyOutputG6,
  type LessonReviewFrame,
  LessonReviewInput,
  LessonReviewOutput,
} from "#core/teach/lesson-skills.ts";
import type { SkillSpec } from "./skill-spec.ts";
import { problemList, textGuard, withoutPictures } from "./text-guard.ts";
import { lessonHeaderLines, machineLine, oneLine, outcomeIds, textBlock, turnText } from "./turn-lines.ts";

/**
 * States the length of the period twice, in prose as the sum that the activities must reach and as
 * `phut` in the JSON. It is the figure that `checkOutput` compares with the answer.
 */
const renderLessonBodyTurn = (input: LessonBodyInput) =>
  turnText(
    LESSON_BODY_HEADER,
    ...lessonHeaderLines(input),
    `Thời lượng: ${input.soTiet} tiết, ${input.phut} phút; tổng số phút của bốn hoạt động bằng ${input.phut}.`,
    machineLine<LessonBodyFrame>({ yccd: outcomeIds(input), phut: input.phut }),
  );

/**
 * Generations 6 and 7 share a prompt file and differ in the output contract; earlier ones use the
 * g1 pair. The misplaced keys describe sections that a model nests too deep. `thietBi` is lifted
 * out of `mucTieu` before the entry that looks for `hoatDong` in `thietBi`, which matters when
 * both are nested.
 */
export const lessonBodySkill: SkillSpec<LessonBodyInput, LessonBodyOutput> = {
  skillId: "k12.lesson.body",
  promptFile: "k12.lesson.body.g1.md",
  inputContract: LessonBodyInput,
  outputContract: LessonBodyOutputG1,
  editions: [
    { fromGeneration: 6, promptFile: "k12.lesson.body.md", outputContract: LessonBodyOutputG6 },
    { fromGeneration: 7, promptFile: "k12.lesson.body.md", outputContract: LessonBodyOutput },
  ],
  misplacedKeys: [
    { key: "phamChat", from: ["mucTieu", "nangLuc"], to: ["mucTieu"] },
    { key: "thietBi", from: ["mucTieu"], to: [] },
    { key: "hoatDong", from: ["mucTieu"], to: [] },
    { key: "hoatDong", from: ["thietBi"], to: [] },
  ],
  renderUserTurn: (input) => ({ text: renderLessonBodyTurn(input) }),
  // The sum must match exactly: four activities of 11 minutes make 44, which fails a period of 45.
  // The contract sees the answer alone, so this comparison with the input has to be made here.
  checkOutput: (input, output) =>
    problemList(
      sum(output.hoatDong.map(({ phut }) => phut)) !== input.phut && "hoatDong.phut",
      ...textGuard(withoutPictures(output)),
    ),
};

/**
 * `REVIEW_CRITERIA` feeds both the instruction and the JSON, so the number of criteria cannot
 * differ between them.
 */
const renderLessonReviewTurn = ({ monTen, lop, chuDe, tenBai, giaoAn }: LessonReviewInput) =>
  turnText(
    LESSON_REVIEW_HEADER,
    `Môn: ${oneLine(monTen)}. Lớp ${lop}.`,
    `Chủ đề: ${oneLine(chuDe)}`,
    `Tên bài dạy (trọng tâm): ${oneLine(tenBai)}`,
    ...textBlock("GIÁO ÁN:", giaoAn, "HẾT GIÁO ÁN."),
    `Chấm đúng ${REVIEW_CRITERIA} tiêu chí theo thứ tự.`,
    machineLine<LessonReviewFrame>({ n: REVIEW_CRITERIA }),
  );

/**
 * There are no editions, so `chooseEdition` falls back to this prompt and contract for any
 * generation.
 */
export const lessonReviewSkill: SkillSpec<LessonReviewInput, LessonReviewOutput> = {
  skillId: "k12.lesson.review",
  promptFile: "k12.lesson.review.md",
  inputContract: LessonReviewInput,
  outputContract: LessonReviewOutput,
  renderUserTurn: (input) => ({ text: renderLessonReviewTurn(input) }),
  checkOutput: (_, output) => textGuard(output),
};
