/**
 * A second call of the AI solves the whole bank again and proposes corrections. Here is what it is asked, how its answer
 * changes the bank, and which questions the teacher must look at afterwards.
 */
import { sameData } from "../artifact/fingerprint.ts";
import { normalizeWithin, trimLines } from "../base/plain-text.ts";
import { subjectName } from "../base/subjects.ts";
import { cleanGuide, cleanOptions, cleanStem } from "./bank.ts";
import { needsVerification } from "./matrix.ts";
import { type ExamModel, MAX_CHANGE_REASON, type VerificationChange, type VerificationRecord } from "./model.ts";
import { partRowId } from "./parts.ts";
import { type ChoiceQuestion, type ExamQuestion, isIncompleteChoice } from "./questions.ts";
import type { ExamSetup } from "./setup.ts";
import type { ExamVerifyInput, ExamVerifyOutput } from "./skills.ts";

type Proposal = ExamVerifyOutput["changes"][number];

/** The verifier knows the questions by their number, not by their id. */
export function buildVerifyInput({ mon, lop, matrix }: ExamSetup, questions: readonly ExamQuestion[]): ExamVerifyInput {
  const incomplete = questions.find(isIncompleteChoice);
  if (incomplete) throw new Error(`buildVerifyInput: ${incomplete.id} has no valid answer`);
  return {
    mon,
    monTen: subjectName(mon, lop),
    lop,
    rows: matrix
      .filter(({ key }) => questions.some(({ row }) => row === key))
      .map(({ key, chuDe }) => ({ id: partRowId(matrix, key), chuDe })),
    questions: questions.map((question, place) => {
      const { row, mucDo, deBai, hinh } = question;
      const common = { i: place + 1, row: partRowId(matrix, row), mucDo, deBai, ...(hinh && { hinh }) };
      if (question.loai === "tl")
        return { ...common, loai: "tl", huongDanCham: question.huongDanCham, diem: question.diem };
      // A stored option may begin with a line break, which a request may not.
      const phuongAn = question.phuongAn.map(trimLines) as ChoiceQuestion["phuongAn"];
      return { ...common, loai: "tn", phuongAn, dapAn: question.dapAn! };
    }),
  };
}

export type VerifiedBank = {
  questions: ExamQuestion[];
  changes: VerificationChange[];
  /** The verifier went through another number of questions than there are, or not all it proposed could be taken. */
  partial: "count" | "dropped" | null;
  unsettled?: "all" | string[];
};

export function applyVerifyChanges(bank: readonly ExamQuestion[], answer: ExamVerifyOutput): VerifiedBank {
  const proposals = Map.groupBy(answer.changes, ({ i }) => i);
  const questions = [...bank];
  const changes: VerificationChange[] = [];
  const doubtful: string[] = [];
  let taken = 0;

  for (const [place, question] of bank.entries()) {
    // Of several proposals for one question only the first is heard, and the question stays in doubt.
    const [first, ...others] = proposals.get(place + 1) ?? [];
    if (!first) continue;
    const fits = fitsKind(first, question);
    if (!fits || others.length > 0) doubtful.push(question.id);
    if (!fits) continue;
    taken += 1;
    const corrected = correct(question, first);
    const effect = {
      answer: answerText(corrected) !== answerText(question),
      content: !sameData(wording(corrected), wording(question)),
    };
    if (!effect.answer && !effect.content) continue;
    questions[place] = corrected;
    changes.push({ id: question.id, ...effect, lyDo: normalizeWithin(first.lyDo, MAX_CHANGE_REASON) });
  }

  const miscount = Math.abs(answer.checked - bank.length);
  const partial = miscount > 0 ? "count" : taken < answer.changes.length ? "dropped" : null;
  // One question more or less is a slip in counting; beyond that, nobody knows what was looked at.
  if (miscount > 1) return { questions, changes, partial, unsettled: "all" };
  return { questions, changes, partial, ...(doubtful.length > 0 && { unsettled: doubtful }) };
}

const fitsKind = ({ dapAn, phuongAn, huongDanCham }: Proposal, { loai }: ExamQuestion) =>
  loai === "tn" ? huongDanCham === undefined : dapAn === undefined && phuongAn === undefined;

function correct(question: ExamQuestion, { deBai, phuongAn, dapAn, huongDanCham }: Proposal): ExamQuestion {
  const stem = deBai && { deBai: cleanStem(deBai) };
  return question.loai === "tn"
    ? { ...question, ...stem, ...(phuongAn && { phuongAn: cleanOptions(phuongAn) }), ...(dapAn && { dapAn }) }
    : { ...question, ...stem, ...(huongDanCham && { huongDanCham: cleanGuide(huongDanCham) }) };
}

const wording = (question: ExamQuestion) => [
  question.deBai,
  question.loai === "tn" ? question.phuongAn : question.huongDanCham,
];

/**
 * An answer is its text, not its letter: the same option in another place is the same answer. A capital or a mark is
 * often all that tells two options apart ("Aa" and "AA", "sữa" and "sửa"), and so are the line breaks and the
 * indentation of a program or its output.
 */
const answerText = (question: ExamQuestion) =>
  question.loai === "tn" && question.dapAn
    ? trimLines(question.phuongAn[question.dapAn - 1]!.normalize("NFC")).replace(/(?<=\S)[^\S\n]+/g, " ")
    : "";

export const verifyStateOf = ({ changes, partial, unsettled }: VerifiedBank): VerificationRecord =>
  partial
    ? { state: "partial", reason: partial, changes, ...(unsettled && { unsettled }) }
    : { state: "verified", reason: null, changes };

/** A later round does not wipe out that an earlier one changed a question. */
export function mergeVerifyRounds(
  previous: VerificationRecord | null,
  current: VerificationRecord,
  questions: readonly ExamQuestion[],
): VerificationRecord {
  if (!previous?.changes.length) return current;
  const rounds = Map.groupBy([...previous.changes, ...current.changes], ({ id }) => id);
  const changes = questions.flatMap(({ id }) => {
    const all = rounds.get(id);
    if (!all) return [];
    const ever = (effect: "answer" | "content") => all.some((change) => change[effect]);
    return [{ id, answer: ever("answer"), content: ever("content"), lyDo: all.at(-1)!.lyDo }];
  });
  return { ...current, changes };
}

export type AnswerFlag = { questionId: string; detail: "changed" | "unverified" };

/** The questions whose answer the teacher has to confirm. */
export function answerFlags({ setup, questions, verify }: ExamModel) {
  if (!verify) return [];
  const changed = new Set(verify.changes.filter(({ answer }) => answer).map(({ id }) => id));
  const difficult = needsVerification(setup.matrix);
  return questions.flatMap((question): AnswerFlag[] => {
    if (question.loai === "tn" && changed.has(question.id)) return [{ questionId: question.id, detail: "changed" }];
    return difficult && isUnverified(question, verify) ? [{ questionId: question.id, detail: "unverified" }] : [];
  });
}

function isUnverified({ id, loai, mucDo }: ExamQuestion, { state, unsettled }: VerificationRecord) {
  if (state === "rejected" || state === "failed" || state === "stopped" || unsettled === "all") return true;
  return state === "partial" && (unsettled?.includes(id) || (loai === "tn" && mucDo >= 3));
}
