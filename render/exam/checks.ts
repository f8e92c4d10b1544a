/**
 * Proofreads an exam's documents before they leave the application. The checks read what is printed and hold it against
 * the question bank; they do not ask the shuffle, so that a fault in the builders cannot vouch for itself.
 */
import { sameData } from "#core/artifact/fingerprint.ts";
import type { PrintBlock, PrintClass, PrintDocument, PrintInline } from "#core/artifact/print-document.ts";
import { sum } from "#core/base/lists.ts";
import { FREE_YCCD_CODE_PATTERN, YCCD_CODE_PATTERN } from "#core/base/subjects.ts";
import type { ExportCheck, ExportCheckCode } from "#core/exam/export.ts";
import { missingHeaderFields } from "#core/exam/layout.ts";
import type { ExamModel } from "#core/exam/model.ts";
import { equalShare } from "#core/exam/points.ts";
import { choiceQuestions, type ExamQuestion, essayQuestions, isIncompleteChoice } from "#core/exam/questions.ts";
import type { ExamCodeOptions } from "#core/exam/setup.ts";
import { duplicateCodeGroups, OPTION_LETTERS } from "#core/exam/shuffle.ts";
import { inlineText, textToInlines } from "../nodes.ts";
import { stemInlines } from "./parts.ts";
import type { ExamPrintSet } from "./print-set.ts";
import { EVERY_CODE } from "./teacher-documents.ts";

/** Stems and options are compared as these texts. Both sides come from `textToInlines`, with members in one order. */
const printedForm = (labelled: PrintInline[]) => JSON.stringify(labelled.slice(2));
/**
 * The bank's text has no label in front, so nothing is cut off here as it is in `printedForm`.
 */
const bankForm = (text: string) => JSON.stringify(textToInlines(text));
const bankStem = (question: ExamQuestion) => JSON.stringify(stemInlines(question.deBai));

/**
 * The stems keep the order of the paper; `answersMatch` relies on this to pair each with its
 * options and its letter.
 */
const printedStems = ({ blocks }: PrintDocument, kind: "question" | "essay") =>
  blocks.flatMap((block) => (block.t === "p" && block.cls.includes(kind) ? [printedForm(block.c)] : []));

const optionBlocks = ({ blocks }: PrintDocument) => blocks.filter((block) => block.t === "options");

function plainText(block: PrintBlock) {
  if (block.t === "p") return inlineText(block.c);
  if (block.t === "options") return block.items.map(inlineText).join("\n");
  if (block.t !== "table") return "";
  return block.rows.map(({ cells }) => cells.map(({ c }) => inlineText(c)).join(" ")).join("\n");
}

const check = (code: ExportCheckCode, found: Partial<ExportCheck> = {}): ExportCheck => ({
  code,
  result: "na",
  units: 0,
  codes: [],
  fields: [],
  diff: 0,
  ...found,
});

/**
 * Nothing to read is not a pass: zero units give "broken", which refuses the export just as
 * "block" does. The failing papers are reported together as one group of codes.
 */
function verdict(code: ExportCheckCode, units: number, failing: PrintDocument[]) {
  if (units === 0) return check(code, { result: "broken" });
  if (failing.length === 0) return check(code, { result: "pass", units });
  return check(code, { result: "block", units, codes: [failing.map((paper) => paper.code!)] });
}

function codesComplete({ questions }: ExamModel, { codes }: ExamPrintSet) {
  if (questions.length === 0) return check("codes_complete");
  // Choice stems are sorted on both sides, because each paper may have its own order. Duplicates
  // still count: a stem that two questions share must be printed twice. Essays are not sorted, so
  // they must stand in the bank's order.
  const choices = choiceQuestions(questions).map(bankStem).sort();
  const essays = essayQuestions(questions).map(bankStem);
  const isComplete = (paper: PrintDocument) =>
    sameData(printedStems(paper, "question").sort(), choices) &&
    sameData(printedStems(paper, "essay"), essays) &&
    optionBlocks(paper).length === choices.length;
  return verdict(
    "codes_complete",
    codes.length,
    codes.filter((paper) => !isComplete(paper)),
  );
}

/** The letters that the teacher's documents print for each code. */
function readAnswerTables({ codes, teacher }: ExamPrintSet) {
  // Maps a paper's code to its letters, in the order of the table's rows.
  const letters = new Map<number, string[]>();
  for (const block of teacher.flatMap(({ blocks }) => blocks)) {
    if (block.t !== "table" || !block.cls.includes("answers")) continue;
    // The first row holds the codes and the first cell of each row is dropped. From the rows "–,
    // 101, 102", "1, B, D" and "2, A, ?", the labels are 101 and 102, and column 1 gives code 102
    // the key D, ?.
    const [labels = [], ...rows] = block.rows.map(({ cells }) => cells.slice(1).map(({ c }) => inlineText(c)));
    for (const [column, label] of labels.entries()) {
      const named = label === EVERY_CODE ? codes.map((paper) => paper.code!) : [Number(label)];
      // A missing cell becomes an empty text, which names no option and so fails the paper instead
      // of shortening its key.
      const key = rows.map((texts) => texts[column] ?? "");
      for (const code of named) letters.set(code, key);
    }
  }
  return letters;
}

/**
 * Follows each printed letter back to the bank: the letter picks an option by its place on the
 * paper, and that option's text must be the right answer of a question with the printed stem.
 * Shuffled questions and options therefore need no record of how they were moved.
 */
function answersMatch({ questions }: ExamModel, set: ExamPrintSet) {
  const bank = choiceQuestions(questions);
  if (bank.length === 0) return check("answers_match");
  // Several questions may share a stem such as "Phát biểu nào sau đây đúng?".
  const byStem = Map.groupBy(bank, bankStem);
  const complete = bank.filter((q) => !isIncompleteChoice(q));
  // `dapAn` counts from 1, so 2 means `phuongAn[1]`. Questions without an answer are left out, and
  // looking them up gives undefined, which equals no printed text.
  const rightOption = new Map(complete.map((q) => [q, bankForm(q.phuongAn[q.dapAn! - 1]!)]));
  const keys = readAnswerTables(set);

  // It is enough that one question with this stem fits, since the paper does not tell which of
  // them was printed. A "?" is accepted only where one of them has no answer yet.
  function namesRightOption(letter: string, stem: string, options: PrintInline[][]) {
    const candidates = byStem.get(stem) ?? [];
    if (letter === "?") return candidates.some(isIncompleteChoice);
    const named = options.find((_, at) => OPTION_LETTERS[at] === letter);
    return named !== undefined && candidates.some((q) => rightOption.get(q) === printedForm(named));
  }

  function matches(paper: PrintDocument) {
    const letters = keys.get(paper.code!);
    const stems = printedStems(paper, "question");
    const options = optionBlocks(paper);
    // The three lists are read by the same index below, so their lengths must agree first. A code
    // without a column in the teacher's tables fails here too.
    if (letters?.length !== stems.length || options.length !== stems.length) return false;
    return letters.every((letter, at) => namesRightOption(letter, stems[at]!, options[at]!.items));
  }

  return verdict(
    "answers_match",
    set.codes.length * bank.length,
    set.codes.filter((paper) => !matches(paper)),
  );
}

/** A shorter marking guide, such as "x = 2", may stand in a question by chance. */
const TELLING_GUIDE_LENGTH = 24;
const TEACHER_TABLES: PrintClass[] = ["answers", "spec", "matrix"];

/**
 * These blocks betray a teacher's document by their class, whatever text they hold.
 */
const isForTeacher = (block: PrintBlock) =>
  block.t === "table"
    ? block.cls.some((word) => TEACHER_TABLES.includes(word))
    : block.t === "p" && block.cls.includes("guide");

/**
 * A paper fails in two ways: by a block meant for the teacher, or by a text that contains a long
 * marking guide or an outcome's code.
 */
function noAnswers({ questions }: ExamModel, { codes }: ExamPrintSet) {
  const guides = essayQuestions(questions)
    .map((essay) => inlineText(textToInlines(essay.huongDanCham)).trim())
    .filter((guide) => guide.length >= TELLING_GUIDE_LENGTH);
  const anchors = questions
    .map(({ yccdMa }) => yccdMa ?? "")
    .filter((code) => YCCD_CODE_PATTERN.test(code) || FREE_YCCD_CODE_PATTERN.test(code));
  const secrets = [...new Set([...guides, ...anchors])];
  function givesAway({ blocks }: PrintDocument) {
    // Line breaks keep the end of one block from running into the start of the next.
    const text = blocks.map(plainText).join("\n");
    return blocks.some(isForTeacher) || secrets.some((secret) => text.includes(secret));
  }
  return verdict("no_answers", codes.length, codes.filter(givesAway));
}

function pointsTotal({ setup, questions }: ExamModel) {
  if (questions.length === 0) return check("points_total");
  const choices = equalShare(setup.diemTN, choiceQuestions(questions).length)?.total ?? 0;
  // Points are counted in hundredths, hence the factor 100. On a scale of 10, choices worth 699
  // and essays worth 300 give 999 − 1000 = −1; a positive difference means too many points.
  const diff = choices + sum(essayQuestions(questions).map(({ diem }) => diem)) - 100 * setup.thangDiem;
  return check("points_total", { result: diff === 0 ? "pass" : "warn", units: 1, diff });
}

/**
 * The groups are worked out from the questions and options, not read from the papers. Equal papers
 * only warn, as they are expected when nothing is shuffled.
 */
function distinctCodes({ questions }: ExamModel, options: ExamCodeOptions) {
  if (choiceQuestions(questions).length === 0) return check("distinct_codes");
  const codes = duplicateCodeGroups(questions, options);
  return check("distinct_codes", { result: codes.length > 0 ? "warn" : "pass", units: options.soMaDe, codes });
}

function headerFields({ setup }: ExamModel) {
  const fields = missingHeaderFields(setup);
  return check("header_fields", { result: fields.length > 0 ? "info" : "pass", units: 1, fields });
}

/**
 * The order matters: `blockingExportCheck` names the first refusal in it.
 */
export const examExportChecks = (model: ExamModel, options: ExamCodeOptions, set: ExamPrintSet) => [
  codesComplete(model, set),
  answersMatch(model, set),
  noAnswers(model, set),
  pointsTotal(model),
  distinctCodes(model, options),
  headerFields(model),
];

/** The first check that refuses the export. Only the three that read the papers ever block or break. */
export const blockingExportCheck = (checks: ExportCheck[]) =>
  checks.find(({ result }) => result === "block" || result === "broken")?.code ?? null;
