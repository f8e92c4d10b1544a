/** The kinds under which the store records AI jobs, and by which the main process tells them apart. */

/** Writes the questions of an exam and checks their answers. */
export const EXAM_GENERATE_JOB_KIND = "k12.exam.generate";
/** Only checks the answers. */
export const EXAM_VERIFY_JOB_KIND = "k12.exam.verify";

/** Writes the body of a lesson plan and reviews it. */
export const LESSON_GENERATE_JOB_KIND = "k12.lesson.generate";
/** Only reviews a lesson plan. */
export const LESSON_REVIEW_JOB_KIND = "k12.lesson.review";
export const DECK_GENERATE_JOB_KIND = "k12.deck.generate";
/** Carries out an edit of a deck that the teacher asked for in the assistant chat. */
export const DECK_EDIT_JOB_KIND = "k12.deck.edit";

export const JOB_KINDS = [
  EXAM_GENERATE_JOB_KIND,
  EXAM_VERIFY_JOB_KIND,
  LESSON_GENERATE_JOB_KIND,
  LESSON_REVIEW_JOB_KIND,
  DECK_GENERATE_JOB_KIND,
  DECK_EDIT_JOB_KIND,
];

/** Those that make new work; the others check or change what is there. */
export const GENERATION_JOB_KINDS = [EXAM_GENERATE_JOB_KIND, LESSON_GENERATE_JOB_KIND, DECK_GENERATE_JOB_KIND];
