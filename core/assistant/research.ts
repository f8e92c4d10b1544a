/**
 * Answers of the assistant that the teacher keeps as reports of a project, with what they cite: the main process makes
 * and stores them, the interface lists and opens them.
 */
import { z } from "zod";
import type { CommandEntry } from "../base/command.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Count, PositiveInt, Timestamp, Uuid } from "../base/values.ts";
import { BlockId } from "../documents/reading.ts";
import { DOCUMENT_NAME_MAX } from "../documents/vocabulary.ts";
import { ANSWER_MAX_BLOCKS, AnswerFileFormat, TEXT_BLOCK_MAX } from "./blocks.ts";
import { AssistantMode } from "./mode.ts";

export const RESEARCH_TITLE_MAX = 200;
/** Every answer fits. `paragraph` and `quote` are lengths. */
export const RESEARCH_LIMITS = {
  sections: ANSWER_MAX_BLOCKS,
  paragraph: ANSWER_MAX_BLOCKS * TEXT_BLOCK_MAX,
  sources: 1000,
  quote: 2000,
};

export const ResearchTitle = TrimmedText(RESEARCH_TITLE_MAX);
export type ResearchTitle = z.infer<typeof ResearchTitle>;

/** A paragraph cites a source by its place among the report's sources, from 1: "[2]". */
export const ResearchSection = z.strictObject({
  tieuDe: ResearchTitle,
  doan: z.array(Utf16Text(1, RESEARCH_LIMITS.paragraph)),
});
export type ResearchSection = z.infer<typeof ResearchSection>;

/** A cited block, the name of its document and its words. */
export const ResearchSource = z.strictObject({
  ma: BlockId,
  ten: Utf16Text(1, DOCUMENT_NAME_MAX),
  trich: Utf16Text(0, RESEARCH_LIMITS.quote),
});
export type ResearchSource = z.infer<typeof ResearchSource>;

export const ResearchReportBody = z.strictObject({
  tieuDe: ResearchTitle,
  muc: z.array(ResearchSection).min(1).max(RESEARCH_LIMITS.sections),
  nguon: z.array(ResearchSource).max(RESEARCH_LIMITS.sources),
});
export type ResearchReportBody = z.infer<typeof ResearchReportBody>;

export const ResearchReport = z.strictObject({
  id: Uuid,
  projectId: Uuid,
  /** The name in lists. Renaming leaves the title inside the report as it is. */
  title: ResearchTitle,
  report: ResearchReportBody,
  kieu: AssistantMode,
  createdAt: Timestamp,
  updatedAt: Timestamp,
});
export type ResearchReport = z.infer<typeof ResearchReport>;

export const ResearchRow = z.strictObject({
  id: Uuid,
  title: ResearchTitle,
  kieu: AssistantMode,
  sections: Count,
  updatedAt: Timestamp,
});
export type ResearchRow = z.infer<typeof ResearchRow>;

export const RESEARCH_COMMANDS = {
  saveResearch: {
    input: z.strictObject({ messageId: PositiveInt, projectId: Uuid }),
    output: z.strictObject({ researchId: Uuid }),
  },
  /** Last changed first. */
  listResearch: {
    input: z.strictObject({ projectId: Uuid }),
    output: z.strictObject({ rows: z.array(ResearchRow) }),
  },
  getResearch: { input: z.strictObject({ id: Uuid }), output: ResearchReport },
  renameResearch: { input: z.strictObject({ id: Uuid, title: ResearchTitle }), output: ResearchReport },
  deleteResearch: { input: z.strictObject({ id: Uuid }), output: z.strictObject({ deleted: z.boolean() }) },
  /** Makes a Word file of the report and reads it as a source document of the project. */
  researchToDocument: { input: z.strictObject({ id: Uuid }), output: z.strictObject({ documentId: Uuid }) },
  /** Writes the file that an answer holds to where the teacher chooses; nothing is saved when the dialog is closed. */
  saveAnswerFile: {
    input: z.strictObject({ messageId: PositiveInt, format: AnswerFileFormat }),
    output: z.strictObject({
      saved: z.boolean(),
      fileName: Utf16Text(0, 300).optional(),
      exportId: Uuid.optional(),
    }),
  },
} satisfies Record<string, CommandEntry>;
