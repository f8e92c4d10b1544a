/** What the main process sends to the backend's feedback service, and the receipt it gets. */
import { z } from "zod";
import { reportJsonBytes } from "../base/byte-size.ts";
import { looksLikePath } from "../base/path-masking.ts";
import { BoundedText, RequiredText } from "../base/text.ts";
import { Hex8 } from "../base/values.ts";
import { DISPLAY_REPORT_LIMITS, DisplayReportContent } from "./display-report.ts";

/**
 * Kinds that need nothing but a text; they share one branch of `FeedbackReport`. The kinds
 * `task_error` and `display` have branches of their own because they carry more.
 */
export const FEEDBACK_KINDS = ["bug", "idea", "question"] as const;

/** In code points. */
export const FEEDBACK_LIMITS = { body: 4000, appVersion: 50, platform: 100, deviceName: 200, screen: 50 } as const;
/**
 * The largest signed 32-bit integer. `storeSize` refuses a larger number instead of clamping it.
 */
export const STORE_SIZE_MAX = 2_147_483_647;

/**
 * A `task_error` report is thus not limited to AI work; its diagnostic must name one of these
 * stages.
 */
export const DIAGNOSTIC_STAGES = ["ai_task", "compile", "package_import", "backup", "restore", "update"] as const;

/** `bytes` counts those of `reportJsonBytes`, the rest lines and code points of a line. */
export const DIAGNOSTIC_LIMITS = { stackLines: 12, logLines: 50, line: 200, bytes: 16_384 } as const;

/**
 * Refuses a line and does not mask it: one line that looks like a path fails the whole report, so
 * lines must be masked before. Formulas can be caught too, such as `$f:\alpha$`.
 */
export const DiagnosticLine = (max: number) =>
  BoundedText(1, max)
    .refine((text) => !looksLikePath(text), "không được chứa đường dẫn")
    .refine((text) => text.isWellFormed(), "chứa ký tự UTF-16 lẻ");

/**
 * The object is strict and has no field for the error's message. The limit on bytes is not checked
 * here but where `FeedbackReport` uses this schema; lines within their own limits can still exceed
 * it, since a Vietnamese letter may take three bytes.
 */
export const TaskErrorDiagnostic = z.strictObject({
  stage: z.enum(DIAGNOSTIC_STAGES),
  errorName: z.string().regex(/^[A-Za-z0-9_$.]{1,80}$/),
  errorCode: z
    .string()
    .regex(/^[A-Za-z0-9_-]{1,60}$/)
    .nullable(),
  serverReference: Hex8.nullable(),
  stack: z.array(DiagnosticLine(DIAGNOSTIC_LIMITS.line)).max(DIAGNOSTIC_LIMITS.stackLines),
  log: z.array(DiagnosticLine(DIAGNOSTIC_LIMITS.line)).max(DIAGNOSTIC_LIMITS.logLines),
});
export type TaskErrorDiagnostic = z.infer<typeof TaskErrorDiagnostic>;

/** The fields that end every report. */
export const FeedbackSender = z.strictObject({
  appVersion: RequiredText(FEEDBACK_LIMITS.appVersion),
  platform: RequiredText(FEEDBACK_LIMITS.platform),
  machineId: BoundedText(8, 200),
  deviceName: RequiredText(FEEDBACK_LIMITS.deviceName),
  screen: BoundedText(1, FEEDBACK_LIMITS.screen).nullable(),
  storeSize: z.int().min(0).max(STORE_SIZE_MAX).nullable(),
});
export type FeedbackSender = z.infer<typeof FeedbackSender>;

/**
 * `kind` picks the branch, so issues concern that branch alone. The sender's fields are spread
 * from `shape`, which carries the fields but would not carry a refinement put on `FeedbackSender`
 * as a whole. A missing text is null, not an empty string, in the branches where `body` is
 * nullable.
 */
export const FeedbackReport = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.enum(FEEDBACK_KINDS),
    body: BoundedText(1, FEEDBACK_LIMITS.body),
    ...FeedbackSender.shape,
  }),
  z.strictObject({
    kind: z.literal("task_error"),
    body: BoundedText(1, FEEDBACK_LIMITS.body).nullable(),
    diagnostic: TaskErrorDiagnostic.refine(
      (diagnostic) => reportJsonBytes(diagnostic) <= DIAGNOSTIC_LIMITS.bytes,
      "khối chẩn đoán dài tối đa 16384 byte",
    ),
    ...FeedbackSender.shape,
  }),
  z.strictObject({
    kind: z.literal("display"),
    /** The teacher's note. */
    body: BoundedText(1, DISPLAY_REPORT_LIMITS.note).nullable(),
    content: DisplayReportContent,
    ...FeedbackSender.shape,
  }),
]);
/**
 * Narrow by `kind` before reading `diagnostic` or `content`, as each exists in one branch only.
 */
export type FeedbackReport = z.infer<typeof FeedbackReport>;

/**
 * Anchored at both ends, so a code inside a longer text does not match. `PH-1234-0001` fits;
 * `PH-1234-001` is one digit short.
 */
export const FEEDBACK_CODE_PATTERN = /^PH-[0-9]{4}-[0-9]{4,19}$/;

/** The code that the teacher can quote. */
export const FeedbackReceipt = z.strictObject({ feedbackCode: z.string().regex(FEEDBACK_CODE_PATTERN) });
export type FeedbackReceipt = z.infer<typeof FeedbackReceipt>;
