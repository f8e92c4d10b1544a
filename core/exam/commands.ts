/** What the interface may ask of the main process about exams: to edit, generate, check, preview and export them. */
import { z } from "zod";
import { editFields, placeFields, placeRule, versionFields } from "../artifact/commands.ts";
import { PrintDocument, Watermark } from "../artifact/print-document.ts";
import { StandardsStatus } from "../artifact/view.ts";
import { type CommandEntry, EmptyRecord } from "../base/command.ts";
import { QuestionId, Subject } from "../base/subjects.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Hex8, JobId, Uuid } from "../base/values.ts";
import { CurriculumChapter, SubjectInfo } from "./curriculum-view.ts";
import { ExamExportDocument, ExamExportOutcome, ExamExportPart, ExamExportView } from "./export.ts";
import { EXAM_ACK_KEY_PATTERN } from "./gates.ts";
import { ExamQuestion } from "./questions.ts";
import { ExamCodeOptions, ExamPrefill, ExamSetup, Grade, MAX_NOTE_LENGTH, Points } from "./setup.ts";
import { ExamEstimate, ExamListRow, ExamView } from "./view.ts";

/** An edit of an approved version is stored as a new draft, which the answer then shows. */
export const EXAM_COMMANDS = {
  listExamSubjects: {
    input: EmptyRecord,
    output: z.strictObject({ subjects: z.array(SubjectInfo), standards: StandardsStatus }),
  },
  getCurriculum: {
    input: z.strictObject({ mon: Subject, lop: Grade }),
    output: z.strictObject({ chapters: z.array(CurriculumChapter) }),
  },
  createExam: {
    input: z
      .strictObject({
        ...placeFields,
        prefill: ExamPrefill.nullable(),
        /** What the teacher wants of the exam. It becomes the note of the setup. */
        ghiChu: TrimmedText(MAX_NOTE_LENGTH).optional(),
        /** The editor marks the fields that the assistant filled. */
        from: z.enum(["dialog", "assistant"]),
      })
      .check(placeRule),
    output: z.strictObject({ projectId: Uuid, artifactId: Uuid }),
  },
  /** The most recently updated first. */
  listExams: {
    input: z.strictObject({ projectId: Uuid }),
    output: z.strictObject({ rows: z.array(ExamListRow) }),
  },
  /** Without `versionId`, the newest version. */
  getExam: {
    input: z.strictObject({ artifactId: Uuid, versionId: Uuid.optional() }),
    output: ExamView,
  },
  saveExamSetup: {
    input: z.strictObject({ ...editFields, setup: ExamSetup }),
    output: ExamView,
  },
  /** Replaces the question of the same id. Its points stay, and its figure can only be kept or removed. */
  saveQuestion: {
    input: z.strictObject({ ...editFields, question: ExamQuestion }),
    output: ExamView,
  },
  /** Names every essay of the exam, with points that add up to their share. */
  setEssayPoints: {
    input: z.strictObject({
      ...editFields,
      points: z
        .array(z.strictObject({ id: QuestionId, diem: Points }))
        .min(1)
        .max(40),
    }),
    output: ExamView,
  },
  /** Counts while the question keeps the fingerprint. */
  ackWarning: {
    input: z.strictObject({ ...versionFields, key: z.string().regex(EXAM_ACK_KEY_PATTERN), fingerprint: Hex8 }),
    output: ExamView,
  },
  approveExam: {
    input: z.strictObject(editFields),
    output: ExamView,
  },
  /** Writes a matrix to a file that the teacher picks; `fileName` is null when they pick none. */
  saveMatrixCsv: {
    input: z.strictObject({ text: Utf16Text(1, 1_000_000) }),
    output: z.strictObject({ saved: z.boolean(), fileName: Utf16Text(1, 255).nullable() }),
  },
} satisfies Record<string, CommandEntry>;

export const EXAM_JOB_COMMANDS = {
  estimateExamJob: {
    input: z.strictObject({ ...versionFields, regenerate: z.boolean(), verifyOnly: z.boolean().optional() }),
    output: ExamEstimate,
  },
  /** Answers as soon as the job has started. */
  startExamJob: {
    input: z.strictObject({
      ...editFields,
      /** Replace the questions that are there. */
      regenerate: z.boolean(),
      /** Go on from what the last job received. */
      retry: z.boolean().optional(),
      /** Check the answers and generate nothing. */
      verifyOnly: z.boolean().optional(),
    }),
    output: z.strictObject({ jobId: JobId }),
  },
  /** `cancelled` is false for a job that no longer runs or is being cancelled already. */
  cancelExamJob: {
    input: z.strictObject({ jobId: JobId }),
    output: z.strictObject({ cancelled: z.boolean() }),
  },
} satisfies Record<string, CommandEntry>;

export const EXAM_EXPORT_COMMANDS = {
  /** One document as it would be printed now. */
  previewExam: {
    input: z.strictObject({ ...versionFields, part: ExamExportPart }),
    output: z.strictObject({ document: PrintDocument, watermark: Watermark }),
  },
  exportExam: {
    input: z.strictObject({ ...versionFields, format: z.enum(["pdf", "docx"]), document: ExamExportDocument }),
    output: ExamExportOutcome,
  },
  /** Shows any exported file in its folder, if this run of the application wrote it. */
  revealExport: {
    input: z.strictObject({ exportId: Uuid }),
    output: z.strictObject({ shown: z.boolean() }),
  },
  getExamExport: {
    input: z.strictObject(versionFields),
    output: ExamExportView,
  },
  /** They hold for all versions of the exam. */
  saveExamExportOptions: {
    input: z.strictObject({ ...versionFields, options: ExamCodeOptions }),
    output: ExamExportView,
  },
} satisfies Record<string, CommandEntry>;
