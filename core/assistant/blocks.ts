/**
 * The blocks that make an answer of the assistant: the AI writes them, the main process stores them, the interface
 * draws them.
 */
import { z } from "zod";
import { Figure } from "../artifact/figure.ts";
import { codePointLength } from "../base/text.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Count, JobId, Uuid } from "../base/values.ts";
import { MAX_SLIDES } from "../teach/deck-model.ts";
import { ActionCard } from "./action-card.ts";
import { FACT_ID_PATTERN } from "./context.ts";
import { AssistantMode } from "./mode.ts";

export const ANSWER_MAX_BLOCKS = 80;
export const TEXT_BLOCK_MAX = 20_000;
/** Of these blocks an answer keeps so many. */
export const SUGGEST_MAX_BLOCKS = 3;
export const HOI_MAX_BLOCKS = 3;
export const FILE_NAME_MAX = 120;

export const ANSWER_FILE_FORMATS = ["docx", "pdf", "xlsx"] as const;
export const AnswerFileFormat = z.enum(ANSWER_FILE_FORMATS);
export type AnswerFileFormat = z.infer<typeof AnswerFileFormat>;

/** Controls, invisible format characters and line ends. */
export const CONTROL_CHARACTER_PATTERN = /[\p{Cc}\p{Cf}\u2028\u2029]/u;

const hasNoControlCharacter = (text: string) => !CONTROL_CHARACTER_PATTERN.test(text);

/** One line of at most `max` code points, kept as it is; `word` opens the messages. */
const boundedLine = (max: number, word: string) =>
  z
    .string()
    .min(1)
    .refine((text) => codePointLength(text) <= max, `${word} quá ${max} ký tự`)
    .refine(hasNoControlCharacter, `${word} có ký tự điều khiển`);

/** `dapAn` is the place of the right option, from 0. */
export const QuizItem = z.strictObject({
  cauHoi: TrimmedText(1000),
  phuongAn: z.tuple([Utf16Text(1, 300), Utf16Text(1, 300), Utf16Text(1, 300), Utf16Text(1, 300)]),
  dapAn: z.literal([0, 1, 2, 3]),
  giaiThich: TrimmedText(1000),
});
export type QuizItem = z.infer<typeof QuizItem>;

export const AssistantBlock = z.discriminatedUnion("kind", [
  /** Prose; longer prose goes on in the next block. */
  z.strictObject({ kind: z.literal("text"), text: Utf16Text(1, TEXT_BLOCK_MAX) }),
  /** Quotes a fact that the request carried. */
  z.strictObject({ kind: z.literal("fact"), factId: z.string().regex(FACT_ID_PATTERN) }),
  /** What the assistant did not find in facts and documents. */
  z.strictObject({ kind: z.literal("unseen"), text: Utf16Text(1, 2000) }),
  /** What the teacher has to approve. */
  z.strictObject({ kind: z.literal("proposal"), text: Utf16Text(1, 2000) }),
  z.strictObject({ kind: z.literal("card"), card: ActionCard }),
  /** A step of a worked solution. */
  z.strictObject({ kind: z.literal("step"), text: Utf16Text(1, 2000) }),
  z.strictObject({ kind: z.literal("quiz"), quiz: QuizItem }),
  z.strictObject({ kind: z.literal("hinh"), hinh: Figure }),
  /** The heading of a section. */
  z.strictObject({ kind: z.literal("section"), title: TrimmedText(200) }),
  /** The answer is a text to be read aloud. */
  z.strictObject({ kind: z.literal("nghe") }),
  /** A message that the teacher may send next, and its mode. */
  z.strictObject({ kind: z.literal("suggest"), text: boundedLine(120, "gợi ý"), kieu: AssistantMode.optional() }),
  /** A question back to the teacher, with choices. */
  z.strictObject({
    kind: z.literal("hoi"),
    cau: boundedLine(160, "câu hỏi"),
    chon: z.array(boundedLine(80, "lựa chọn")).min(2).max(4),
  }),
  /** The rest of the answer is the content of a file. */
  z.strictObject({
    kind: z.literal("tep"),
    loai: AnswerFileFormat,
    ten: TrimmedText(FILE_NAME_MAX).refine(hasNoControlCharacter, "tên tệp có ký tự điều khiển"),
  }),
]);
export type AssistantBlock = z.infer<typeof AssistantBlock>;

/** Waiting for the teacher, kept, dropped, or expired because the deck or the proposal moved on. */
export const DECK_EDIT_STATES = ["cho", "giu", "bo", "het_han"] as const;
export const DeckEditState = z.enum(DECK_EDIT_STATES);
export type DeckEditState = z.infer<typeof DeckEditState>;

/** A proposed change of a slide deck; the main process adds the block to its answer. */
export const DeckEditBlock = z.strictObject({
  kind: z.literal("deck_edit"),
  deXuat: Uuid,
  /** One slide or the whole deck ("bo"). */
  phamVi: z.enum(["slide", "bo"]),
  /** The places of the slides that change, from 1. */
  viTri: z.array(z.int().min(1).max(MAX_SLIDES)).max(MAX_SLIDES),
  trangThai: DeckEditState,
});
export type DeckEditBlock = z.infer<typeof DeckEditBlock>;

/** The longest text that notes a started job in a conversation, before its `WorkBlock`. */
export const JOB_NOTE_MAX = 200;

export const WORK_KINDS = ["deck", "lesson", "exam"] as const;
export const WorkKind = z.enum(WORK_KINDS);
export type WorkKind = z.infer<typeof WorkKind>;

/** The progress of an AI job, shown in the conversation that it was started from. */
export const WorkBlock = z.strictObject({
  kind: z.literal("work"),
  loai: WorkKind,
  projectId: Uuid,
  artifactId: Uuid,
  jobId: JobId,
});
export type WorkBlock = z.infer<typeof WorkBlock>;

/** A finished answer as the AI gives it; `dropped` counts the parts that were left out as invalid or too many. */
export const ChatOutput = z.strictObject({ blocks: z.array(AssistantBlock).max(ANSWER_MAX_BLOCKS), dropped: Count });
export type ChatOutput = z.infer<typeof ChatOutput>;
