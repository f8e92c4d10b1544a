/**
 * What the interface may ask of the main process about lesson plans, and about lesson plans and slide decks alike:
 * `TEACH_COMMANDS` create, edit and approve them, `TEACH_JOB_COMMANDS` run the AI, `TEACH_EXPORT_COMMANDS` write files,
 * `BUNDLE_COMMANDS` create both at once. Commands for decks alone are in `deck-commands.ts`.
 */
import { z } from "zod";
import { editFields, placeFields, placeRule, versionFields } from "../artifact/commands.ts";
import { ExportOutcome } from "../artifact/view.ts";
import type { CommandEntry } from "../base/command.ts";
import { TrimmedText } from "../base/utf16-text.ts";
import { Hex8, JobId, Uuid } from "../base/values.ts";
import { MAX_NOTE_LENGTH } from "../exam/setup.ts";
import { TeachBrief, TeachBriefKind, TeachWish } from "./brief-skill.ts";
import { LESSON_ACK_KEY } from "./gates.ts";
import { TeachKind } from "./kinds.ts";
import { LessonBody } from "./lesson-model.ts";
import { CustomScope, PackScope, PrefilledFields, QuizCounts, TEN_BAI_MAX, TeachSetup } from "./setup.ts";
import { LessonView, TeachEstimate, TeachListRow } from "./view.ts";

const createFields = {
  ...placeFields,
  scope: z.union([PackScope, CustomScope]),
  tenBai: TrimmedText(TEN_BAI_MAX).optional(),
  quiz: QuizCounts.optional(),
  /** What the teacher wants of the work. It becomes the note of the setup. */
  ghiChu: TrimmedText(MAX_NOTE_LENGTH).optional(),
  /** The fields that the assistant filled. */
  prefilled: PrefilledFields,
};

/** What it takes to create a lesson plan, a deck, or both. */
export const TeachCreateInput = z.strictObject(createFields).check(placeRule);
export type TeachCreateInput = z.infer<typeof TeachCreateInput>;

/** An edit of an approved version is stored as a new draft, which the answer then shows. */
export const TEACH_COMMANDS = {
  createTeach: {
    input: z.strictObject({ ...createFields, kind: TeachKind }).check(placeRule),
    output: z.strictObject({ projectId: Uuid, artifactId: Uuid }),
  },
  /** Has the AI read a sentence of the teacher; creates nothing. */
  briefTeachWish: {
    input: z.strictObject({ kind: TeachBriefKind, text: TeachWish }),
    output: TeachBrief,
  },
  listTeach: {
    input: z.strictObject({ projectId: Uuid }),
    output: z.strictObject({ rows: z.array(TeachListRow) }),
  },
  /** Without `versionId`, the newest version. */
  getLesson: {
    input: z.strictObject({ artifactId: Uuid, versionId: Uuid.optional() }),
    output: LessonView,
  },
  saveLessonSetup: {
    input: z.strictObject({ ...editFields, setup: TeachSetup }),
    output: LessonView,
  },
  saveLessonBody: {
    input: z.strictObject({ ...editFields, body: LessonBody }),
    output: LessonView,
  },
  /** Counts while what was judged keeps the fingerprint. */
  ackLessonWarning: {
    input: z.strictObject({ ...versionFields, key: z.string().regex(LESSON_ACK_KEY), fingerprint: Hex8 }),
    output: LessonView,
  },
  approveLesson: {
    input: z.strictObject(editFields),
    output: LessonView,
  },
} satisfies Record<string, CommandEntry>;

export const TEACH_JOB_COMMANDS = {
  estimateTeachJob: {
    input: z.discriminatedUnion("part", [
      z.strictObject({ part: z.literal("lesson"), artifactId: Uuid }),
      z.strictObject({ part: z.literal("review"), artifactId: Uuid }),
      z.strictObject({ part: z.literal("deck"), artifactId: Uuid }),
      z.strictObject({ part: z.literal("bundle"), projectId: Uuid.nullable() }),
    ]),
    output: TeachEstimate,
  },
  startLessonJob: {
    input: z.strictObject({
      ...editFields,
      /** Write the plan anew, into a new version. */
      regenerate: z.boolean(),
      /** Only review the plan. */
      reviewOnly: z.boolean(),
      /** Go on from what the last job received. */
      retry: z.boolean().optional(),
    }),
    output: z.strictObject({ jobId: JobId }),
  },
  /** `cancelled` is false for a job that no longer runs or is being cancelled already. */
  cancelTeachJob: {
    input: z.strictObject({ jobId: JobId }),
    output: z.strictObject({ cancelled: z.boolean() }),
  },
} satisfies Record<string, CommandEntry>;

export const TEACH_EXPORT_COMMANDS = {
  /** A lesson plan becomes a "pdf" or "docx", a deck a "pdf" or "pptx"; the exporter refuses other pairs. */
  exportTeach: {
    input: z.strictObject({ ...versionFields, format: z.enum(["pdf", "docx", "pptx"]) }),
    output: ExportOutcome,
  },
} satisfies Record<string, CommandEntry>;

export const BUNDLE_COMMANDS = {
  /** Creates a lesson plan and a deck that belong together, and starts a job for each; null: the job was refused. */
  createBundle: {
    input: TeachCreateInput,
    output: z.strictObject({
      projectId: Uuid,
      bundleId: Uuid,
      lessonId: Uuid,
      deckId: Uuid,
      lessonJobId: JobId.nullable(),
      deckJobId: JobId.nullable(),
    }),
  },
} satisfies Record<string, CommandEntry>;
