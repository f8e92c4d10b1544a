/** The only writer of exams: what the teacher creates, edits and approves, and what the exam job produces. */
import { questionFingerprint, sameData } from "#core/artifact/fingerprint.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { sum } from "#core/base/lists.ts";
import { examGates } from "#core/exam/gate-rules.ts";
import { EXAM_MODEL_FORMAT, ExamModel } from "#core/exam/model.ts";
import { examSetupFromPrefill } from "#core/exam/prefill.ts";
import { type ExamQuestion, essayQuestions } from "#core/exam/questions.ts";
import type { ExamPrefill, ExamSetup } from "#core/exam/setup.ts";
import { examProjectName, examShortTitle } from "#core/exam/titles.ts";
import type { ExamListRow, ExamView } from "#core/exam/view.ts";
import { insertArtifact, listVersions, setVersionJob, updateVersionModel } from "#data/artifact/versions.ts";
import { transaction } from "#data/base/database.ts";
import { type AckInput, ArtifactService, announceChange, type JobResultRef } from "../artifact/service.ts";
import {
  type ArtifactContext,
  type EditRef,
  invalidArtifact,
  type LoadedVersion,
  listLatest,
  placeArtifact,
  standardsStamp,
  teacherActor,
} from "../artifact/versions.ts";
import { artifactView, exportState, versionSummary } from "../artifact/view.ts";

export type LoadedExam = LoadedVersion<"exam">;

/**
 * `projectId` null asks for a project of the exam's own, named `projectName` or, without that,
 * after subject and grade. `prefill` null falls back to DEFAULT_PREFILL.
 */
type NewExam = {
  projectId: string | null;
  projectName?: string;
  prefill: ExamPrefill | null;
  ghiChu?: string;
  from: "dialog" | "assistant";
};
/**
 * Questions and the state of their verification travel together, so that a stored state speaks of
 * the questions beside it.
 */
export type Bank = Pick<ExamModel, "questions" | "verify">;

const DEFAULT_PREFILL: ExamPrefill = { mon: "toan", lop: 10 };

export const examInvalid = (field: string) => invalidArtifact("exam", field);

/**
 * The content is spread last and wins over the defaults. What a caller leaves out is reset: a
 * generated version starts with an empty `prefilled`, whatever its base had.
 */
const newModel = (content: Pick<ExamModel, "setup"> & Partial<ExamModel>): ExamModel => ({
  format: EXAM_MODEL_FORMAT,
  questions: [],
  verify: null,
  prefilled: [],
  layout: 2,
  ...content,
});

/** A list goes on past an exam that cannot be read. */
const examQuestionCount = (stored: unknown) => ExamModel.safeParse(stored).data?.questions.length ?? 0;

/**
 * The link between a question and the matrix is the row key alone. Both the setup and the question
 * edits rely on it, so that no question is left without a row.
 */
const hasRow = ({ matrix }: ExamSetup, { row }: ExamQuestion) => matrix.some(({ key }) => key === row);

/**
 * The view hands these out and an acknowledgement is compared with them, so both sides must use
 * this one function.
 */
const fingerprintsOf = ({ questions }: ExamModel) =>
  Object.fromEntries(questions.map((question) => [question.id, questionFingerprint(question)]));

/**
 * Adds the exam's own rules to the shared artifact service. An edit loads its version through
 * `loadEditable`, checks the input against the stored model, saves through `shared` and answers
 * with a view read afresh. The job results go through `storeGenerated` and `storeVerified`
 * instead, which answer with no view.
 */
export function ExamService(context: ArtifactContext) {
  const { core, standards } = context;
  const { db } = core.store;
  const shared = ArtifactService(context, {
    kind: "exam",
    schema: ExamModel,
    judge: examGates,
    isEmpty: ({ questions }) => questions.length === 0,
    // A warning that belongs to no question has no fingerprint to compare. For the others it is
    // taken from the model as it stands, so an edit to the question makes an older acknowledgement
    // stale.
    ackFingerprint: ({ questionId }, model) => questionId && fingerprintsOf(model)[questionId],
  });
  const { load, gates, loadEditable } = shared;

  // Only the wanted version has to parse in full. The others in the history give just their
  // question count, which is 0 for a model that cannot be read.
  function view(artifactId: string, versionId?: string): ExamView {
    const loaded = load(artifactId, versionId);
    return {
      ...artifactView(context, loaded, gates(loaded)),
      versions: listVersions(db(), artifactId).map((version) => ({
        ...versionSummary(version),
        questions: examQuestionCount(version.model),
      })),
      model: loaded.model,
      fingerprints: fingerprintsOf(loaded.model),
    };
  }

  /** Answers with the newest version, which is a new one when the edited one was approved. */
  function saveQuestions(loaded: LoadedExam, edit: (question: ExamQuestion) => ExamQuestion) {
    // Mapping keeps the number and the order of the questions; `edit` must return the ones it does
    // not mean untouched.
    shared.save(loaded, { questions: loaded.model.questions.map(edit) });
    return view(loaded.artifact.id);
  }

  return {
    load,
    gates,
    exportState,
    view,

    list: (projectId: string) =>
      listLatest(core, projectId, "exam").map(
        ({ row, latest }): ExamListRow => ({ ...row, questions: examQuestionCount(latest.model) }),
      ),

    create({ projectId: given, projectName, prefill, ghiChu = "", from }: NewExam) {
      const wanted = prefill ?? DEFAULT_PREFILL;
      // The subject is undefined when the curriculum is missing or broken. The setup then comes
      // without chapters and matrix rows, and the exam is created all the same.
      const { setup, filled } = examSetupFromPrefill(wanted, standards.get().subjects.get(wanted.mon), "");
      // Only fields that the assistant chose are marked as prefilled; a choice made in the dialog
      // is the teacher's own.
      const model = newModel({ setup: { ...setup, ghiChu }, prefilled: from === "assistant" ? filled : [] });
      // Project and exam are written together, so a failed insert does not leave an empty project
      // behind.
      const created = transaction(db(), () => {
        const projectId = placeArtifact(core, "exam", given, projectName ?? examProjectName(setup.mon, setup.lop));
        const exam = { projectId, title: examShortTitle(setup), model, standards: standardsStamp(context) };
        const { artifact } = insertArtifact(db(), { kind: "exam", ...exam }, teacherActor(core));
        return { projectId, artifactId: artifact.id };
      });
      // Announced after the transaction, so that whoever reads on this signal finds the new rows.
      announceChange(core, "exam");
      return created;
    },

    /** A setup may be half done, but it must still hold the questions that are there. */
    saveSetup({ setup, ...ref }: EditRef & { setup: ExamSetup }) {
      const loaded = loadEditable(ref);
      const { mon, lop } = loaded.model.setup;
      // With no questions yet, `every` holds for an empty list and subject, grade and matrix may
      // change freely. Once there are some, going from grade 10 to 11 is refused, as is removing a
      // row that a question uses.
      const holds = (question: ExamQuestion) => setup.mon === mon && setup.lop === lop && hasRow(setup, question);
      if (!loaded.model.questions.every(holds)) throw examInvalid("matrix");
      // The title is derived from the setup again, so it follows a change of subject, grade or
      // loaiDe.
      shared.saveSetup(loaded, setup, examShortTitle(setup));
      return view(ref.artifactId);
    },

    /** Figures come only from the AI, through their check; points change only together with those of the other essays. */
    saveQuestion({ question, ...ref }: EditRef & { question: ExamQuestion }) {
      const loaded = loadEditable(ref);
      const stored = loaded.model.questions.find(({ id }) => id === question.id);
      // An unknown id leaves `stored` undefined, which fails the first comparison as well; after
      // this line `stored` is there and of the same kind.
      if (stored?.loai !== question.loai || !hasRow(loaded.model.setup, question)) throw examInvalid("question");
      // A question may lose its figure or send back the same one; any other figure is refused.
      if (question.hinh && !sameData(question.hinh, stored.hinh))
        throw new CodedError("INVALID_INPUT", { field: "question.hinh" });
      // For an essay the stored points are spread last and win: sent with 1 where 200 is stored,
      // it keeps 200. For other kinds the spread of `false` adds nothing.
      const edited = { ...question, ...(stored.loai === "tl" && { diem: stored.diem }) };
      // Compared by identity, which works because `stored` comes from the same loaded model that
      // is mapped here.
      return saveQuestions(loaded, (other) => (other === stored ? edited : other));
    },

    setEssayPoints({ points, ...ref }: EditRef & { points: readonly { id: string; diem: number }[] }) {
      const loaded = loadEditable(ref);
      const given = new Map(points.map(({ id, diem }) => [id, diem]));
      // One share for each essay in the bank, 0 where none was given. A question that is not an
      // essay never gets in.
      const shares = essayQuestions(loaded.model.questions).map(({ id }) => given.get(id) ?? 0);
      // With 300 points for two essays, q3 given twice as 150 passes the length check but leaves
      // the shares 150 and 0, and the 0 refuses it. A surplus id shows in the length, and 100 +
      // 100 in the sum.
      if (shares.length !== points.length || shares.includes(0) || sum(shares) !== loaded.model.setup.diemTL)
        throw examInvalid("diem");
      return saveQuestions(loaded, (question) =>
        question.loai === "tl" ? { ...question, diem: given.get(question.id)! } : question,
      );
    },

    ack(input: AckInput) {
      shared.ack(input);
      // Names the version, since an acknowledgement stays in the version it was given for, unlike
      // an edit, which may open a new one.
      return view(input.artifactId, input.versionId);
    },

    approve(ref: EditRef) {
      shared.approve(ref);
      return view(ref.artifactId, ref.versionId);
    },

    // The new version and the audit of its gates are one transaction, so neither is stored without
    // the other. The setup is the one the job wrote from, not one read again here.
    storeGenerated: ({ setup, questions, verify, ...ref }: JobResultRef & Bank & { setup: ExamSetup }) =>
      transaction(db(), () => {
        const written = shared.storeGenerated(ref, newModel({ setup, questions, verify }));
        return shared.auditGates(ref.artifactId, written.id);
      }),

    /** Into the version that was checked, at the revision that was checked. */
    storeVerified: ({
      artifactId,
      versionId,
      revision,
      jobId,
      questions,
      verify,
    }: EditRef & Bank & { jobId: string }) =>
      transaction(db(), () => {
        // Loaded inside the transaction, so the check for the current version and the write below
        // see the same state. The job may have run for long, and an edit of an approved version
        // can have opened a newer one meanwhile.
        const { current, model } = load(artifactId, versionId);
        if (!current) throw new CodedError("VERSION_STALE");
        // Only questions and verification are replaced; setup and the rest of the model stay as
        // loaded.
        updateVersionModel(db(), { versionId, revision, model: { ...model, questions, verify } }, teacherActor(core));
        setVersionJob(db(), versionId, { jobId, amount: null });
        return shared.auditGates(artifactId, versionId);
      }),
  };
}
export type ExamService = ReturnType<typeof ExamService>;
