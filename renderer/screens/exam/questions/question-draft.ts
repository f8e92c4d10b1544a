/** A question while it is edited. What the teacher has not touched follows the store, where a check may correct it. */
import { useEffect, useRef, useState } from "react";
import { sameData } from "#core/artifact/fingerprint.ts";
import type { ChoiceQuestion, ExamQuestion, OptionNumber } from "#core/exam/questions.ts";
import type { ExamView } from "#core/exam/view.ts";
import { UnsavedCopy } from "../../../shell/unsaved-work.ts";

/** `edited` began as `origin`, which is a question of the version. */
type QuestionDraft = { versionId: string; origin: ExamQuestion; edited: ExamQuestion };

const questionCopy = ({ artifact }: ExamView) => UnsavedCopy<QuestionDraft>(artifact, "question");

/** The edit that a closed window left in this version. */
export function unsavedQuestion(exam: ExamView) {
  const left = questionCopy(exam).read();
  return left?.versionId === exam.version.id && !exam.readOnly ? left : null;
}

/** Her changes on top of the question as it is stored now: field by field, and option by option. */
function rebase({ origin, edited }: QuestionDraft, stored: ExamQuestion) {
  const changes = Object.entries(edited).filter(([key, value]) => !sameData(value, origin[key as keyof ExamQuestion]));
  const merged: ExamQuestion = { ...stored, ...Object.fromEntries(changes) };
  if (origin.loai === "tn" && edited.loai === "tn" && stored.loai === "tn" && merged.loai === "tn") {
    const sources = optionSources(origin.phuongAn, stored.phuongAn);
    merged.phuongAn = sources.map((from, at) =>
      edited.phuongAn[from] === origin.phuongAn[from] ? stored.phuongAn[at] : edited.phuongAn[from],
    ) as ChoiceQuestion["phuongAn"];
    if (edited.dapAn && edited.dapAn !== origin.dapAn)
      merged.dapAn = (sources.indexOf(edited.dapAn - 1) + 1) as OptionNumber;
  }
  return merged;
}

/** For each option, the place that it had before: a check may move options, and reword those that are then left over. */
function optionSources(before: string[], after: string[]) {
  const left = new Set(before.keys());
  const take = (place: number | undefined) => (place !== undefined && left.delete(place) ? place : undefined);
  return after
    .map((text, at) => take(text === before[at] ? at : undefined))
    .map((from, at) => from ?? take([...left].find((place) => before[place] === after[at])))
    .map((from, at) => from ?? take(at))
    .map((from) => from ?? take([...left][0])!);
}

export function useQuestionDraft(exam: ExamView, stored: ExamQuestion) {
  const versionId = exam.version.id;
  const [draft, setDraft] = useState<QuestionDraft>(() => {
    const left = unsavedQuestion(exam);
    return left?.origin.id === stored.id ? left : { versionId, origin: stored, edited: stored };
  });
  if (draft.origin !== stored) {
    // A save of another question may make a new version, in which this one is the same. The AI writes all of them anew.
    const isSame = draft.versionId === versionId || sameData(draft.origin, stored);
    setDraft({ versionId, origin: stored, edited: isSame ? rebase(draft, stored) : stored });
  }

  // The copy goes with the editor. Only a window that ends leaves it behind.
  useEffect(() => {
    const copy = questionCopy(exam);
    if (!sameData(draft.origin, draft.edited)) copy.write(draft);
    return () => copy.write(null);
  }, [exam, draft]);

  const newest = useRef<ExamQuestion | null>(null);
  useEffect(() => {
    newest.current = draft.edited;
    return () => {
      newest.current = null;
    };
  }, [draft]);

  return {
    copy: draft.edited,
    setCopy: (edited: ExamQuestion) => setDraft((draft) => ({ ...draft, edited })),
    /** Answers whether the open editor holds nothing but what was sent. What was typed since goes on from what is stored. */
    takeSaved(sent: ExamQuestion, { version, model }: ExamView) {
      if (sameData(newest.current, sent)) return true;
      const origin = model.questions.find(({ id }) => id === sent.id)!;
      setDraft(({ edited }) => ({ versionId: version.id, origin, edited }));
      return false;
    },
  };
}
