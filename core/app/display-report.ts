/**
 * The report of an answer that was shown wrongly. The main process makes it from the stored answer, the teacher reads
 * it in the interface, then it goes to the backend.
 */
import { z } from "zod";
import { AiSource } from "../ai/source.ts";
import { reportJsonBytes } from "../base/byte-size.ts";
import type { CommandEntry } from "../base/command.ts";
import { containsPath } from "../base/path-masking.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { PositiveInt, Timestamp } from "../base/values.ts";

/** The assistant's side panel, or the chat of a whole page. */
export const REPORT_SURFACES = ["panel", "page"] as const;
export const ReportSurface = z.enum(REPORT_SURFACES);
export type ReportSurface = z.infer<typeof ReportSurface>;

/** `content` counts the bytes of `reportJsonBytes`. */
export const DISPLAY_REPORT_LIMITS = { note: 1000, content: 56_000, blocks: 200 } as const;

/** Whether the test holds for some text inside the value, at any depth; the names of fields are not tested. */
export function someString(value: unknown, test: (text: string) => boolean): boolean {
  if (typeof value === "string") return test(value);
  if (typeof value !== "object" || value === null) return false;
  return Object.values(value).some((inner) => someString(inner, test));
}

export const hasLoneSurrogate = (value: unknown) => someString(value, (text) => !text.isWellFormed());

export const DisplayReportContent = z
  .strictObject({
    text: z.string(),
    /** As the store keeps them. */
    blocks: z.array(z.unknown()).max(DISPLAY_REPORT_LIMITS.blocks),
    kieu: z
      .string()
      .regex(/^[a-z_]{1,40}$/)
      .nullable(),
    aiSource: AiSource,
    surface: ReportSurface,
    answeredAt: Timestamp,
    /** Blocks were left out or texts cut. */
    trimmed: z.boolean(),
  })
  .refine((content) => reportJsonBytes(content) <= DISPLAY_REPORT_LIMITS.content, "nội dung dài tối đa 56000 byte")
  .refine((content) => !someString(content, containsPath), "không được chứa đường dẫn")
  .refine((content) => !hasLoneSurrogate(content), "chứa ký tự UTF-16 lẻ");
export type DisplayReportContent = z.infer<typeof DisplayReportContent>;

export const DISPLAY_REPORT_COMMANDS = {
  previewDisplayReport: {
    input: z.strictObject({ messageId: PositiveInt, surface: ReportSurface }),
    output: z.strictObject({ content: DisplayReportContent }),
  },
  /** Makes the same content again and sends it. */
  sendDisplayReport: {
    input: z.strictObject({
      messageId: PositiveInt,
      surface: ReportSurface,
      note: Utf16Text(0, DISPLAY_REPORT_LIMITS.note).nullable(),
    }),
    output: z.strictObject({ feedbackCode: z.string() }),
  },
} satisfies Record<string, CommandEntry>;
