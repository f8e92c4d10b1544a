/**
 * The papers of an exam differ from code to code in the order of their multiple-choice questions and options. Each
 * order follows from the code and the number of questions alone, so that papers, answer keys and an export made years
 * later agree. Not one draw here may ever change.
 */
import { FIRST_EXAM_CODE } from "../artifact/exam-code.ts";
import { fnv1a32 } from "../artifact/fingerprint.ts";
import { range } from "../base/lists.ts";
import { type ChoiceQuestion, choiceQuestions, type ExamQuestion, isIncompleteChoice } from "./questions.ts";
import type { ExamCodeOptions, ExamSetup } from "./setup.ts";

export const OPTION_LETTERS = ["A", "B", "C", "D"] as const;

type Switches = Pick<ExamCodeOptions, "xaoCau" | "xaoDapAn">;
const SHUFFLE_BOTH: Switches = { xaoCau: true, xaoDapAn: true };

/** For an exam whose options were never saved. */
export const defaultCodeOptions = ({ soMaDe }: ExamSetup): ExamCodeOptions => ({ soMaDe, ...SHUFFLE_BOTH });

export const sameCodeOptions = (a: ExamCodeOptions, b: ExamCodeOptions) =>
  a.soMaDe === b.soMaDe && a.xaoCau === b.xaoCau && a.xaoDapAn === b.xaoDapAn;

export const examCodes = (soMaDe: number) => range(soMaDe).map((offset) => FIRST_EXAM_CODE + offset);

/**
 * The question printed at place s is the bank's `order[s]`, and its option k the bank's `options[s][k]`. Everything is
 * drawn even when it is not used, so that one switch never changes what the other gives.
 */
export function codeShuffle(code: number, count: number, { xaoCau, xaoDapAn }: Switches = SHUFFLE_BOTH) {
  const draw = mulberry32(fnv1a32(`${code}:${count}`));
  const order = fisherYates(count, draw);
  const options = order.map(() => fisherYates(OPTION_LETTERS.length, draw));
  return {
    order: xaoCau ? order : range(count),
    options: xaoDapAn ? options : options.map(() => range(OPTION_LETTERS.length)),
  };
}

/** The letter under which the right option is printed; "?" while the question has none, or an empty option. */
export const answerLetter = (question: ChoiceQuestion, optionOrder: readonly number[]) =>
  isIncompleteChoice(question) ? "?" : (OPTION_LETTERS[optionOrder.indexOf(question.dapAn! - 1)] ?? "?");

/** The multiple-choice questions of one code in print order; essays follow them unshuffled. */
export function orderedChoiceQuestions(questions: readonly ExamQuestion[], code: number, switches?: Switches) {
  const bank = choiceQuestions(questions);
  const shuffle = codeShuffle(code, bank.length, switches);
  return shuffle.order.map((inBank, place) => {
    const q = bank[inBank]!;
    const options = shuffle.options[place]!;
    return { q, options, letter: answerLetter(q, options) };
  });
}
export type PrintedChoice = ReturnType<typeof orderedChoiceQuestions>[number];

/** The groups of codes whose papers would be the same. */
export function duplicateCodeGroups(questions: readonly ExamQuestion[], options: ExamCodeOptions) {
  const count = choiceQuestions(questions).length;
  const byPaper = Map.groupBy(examCodes(options.soMaDe), (code) => JSON.stringify(codeShuffle(code, count, options)));
  return [...byPaper.values()].filter((codes) => codes.length > 1);
}

/** Draws numbers in [0, 1) from 32 bits of state. */
function mulberry32(seed: number) {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

function fisherYates(length: number, draw: () => number) {
  const order = range(length);
  for (let last = length - 1; last > 0; last -= 1) {
    const other = Math.floor(draw() * (last + 1));
    [order[last], order[other]] = [order[other]!, order[last]!];
  }
  return order;
}
