/** The errors that a command reply or an assistant stream carries from the main process to the interface. */
import { z } from "zod";
import { Count, Hex8 } from "./values.ts";

/** What the backend service may answer instead of a result. */
export const BACKEND_ERROR_CODES = [
  "RATE_LIMITED",
  "IN_FLIGHT_LIMIT",
  "BUDGET_EXCEEDED",
  "AI_DISABLED",
  "AI_OVERLOADED",
  "AI_UPSTREAM_ERROR",
  "AI_REFUSED",
  "AI_LIMIT_REACHED",
  "CONTRACT_MISMATCH",
  "INVALID_INPUT",
  "INTERNAL_ERROR",
  "FEEDBACK_QUEUE_FULL",
] as const;
export type BackendErrorCode = (typeof BACKEND_ERROR_CODES)[number];

export const isBackendErrorCode = (code: string): code is BackendErrorCode =>
  BACKEND_ERROR_CODES.some((known) => known === code);

/** Seconds to wait after the refusals of a busy AI that name no time. */
export const BUSY_WAIT_SECONDS = { IN_FLIGHT_LIMIT: 15, RATE_LIMITED: 60, AI_OVERLOADED: 30 } as const;

/** The desktop's own. "BRIDGE_FAILED" and "IPC_MISMATCH" are made by the interface, for an exchange that failed. */
export const APP_ERROR_CODES = [
  "NOT_FOUND",
  "BRIDGE_FAILED",
  "IPC_MISMATCH",
  "CONNECTION_FAILED",
  "CONNECTION_LOST",
  "ENCRYPTION_UNAVAILABLE",
  "PROJECT_NOT_FOUND",
  "PROJECT_ARCHIVED",
  "PROJECT_AI_OFF",
  "JOBS_RUNNING",
  "CONFIRMATION_MISMATCH",
  "CONVERSATION_NOT_FOUND",
  "CONVERSATION_BUSY",
  "STORE_FAILED",
  "SIGN_OUT_INCOMPLETE",
  "SIGN_OUT_RUNNING",
  "ARTIFACT_NOT_FOUND",
  "VERSION_NOT_FOUND",
  "VERSION_STALE",
  "VERSION_APPROVED",
  "EXAM_INVALID",
  "JOB_RUNNING",
  "APPROVAL_BLOCKED",
  "EXPORT_FAILED",
  "LESSON_INVALID",
  "DECK_INVALID",
  "DOCUMENT_NOT_FOUND",
  "DOCUMENT_UNSUPPORTED",
  "DOCUMENT_ENCRYPTED",
  "DOCUMENT_TOO_LARGE",
  "DOCUMENT_TOO_MANY_PAGES",
  "DOCUMENT_UNREADABLE",
  "SAMPLE_ARTIFACT",
  "DECK_LOGO_INVALID",
  "DECK_PPTX_NO_THEME",
  "UPDATE_UNAVAILABLE",
  "AI_SOURCE_MISSING",
  "LOCAL_AI_MISSING",
  "LOCAL_AI_FAILED",
  "DECK_LOOK_UNREADABLE",
  "DIALOG_OPEN",
  "DIALOG_UNAVAILABLE",
] as const;

export const IPC_ERROR_CODES = [...BACKEND_ERROR_CODES, ...APP_ERROR_CODES] as const;
export const IpcErrorCode = z.enum(IPC_ERROR_CODES);
export type IpcErrorCode = z.infer<typeof IpcErrorCode>;

/** What the message about an error may show besides its own words. */
export const ErrorParams = z.strictObject({
  /** The backend's reference of an internal failure, for the teacher to quote. */
  reference: Hex8.optional(),
  count: Count.optional(),
  /** The path of a field or part; never a sentence. */
  field: z
    .string()
    .regex(/^[A-Za-z][A-Za-z0-9_.[\]]{0,99}$/)
    .optional(),
});
export type ErrorParams = z.infer<typeof ErrorParams>;

export const ErrorReply = z.strictObject({
  ok: z.literal(false),
  code: IpcErrorCode,
  params: ErrorParams.optional(),
  /** Seconds to wait before trying again. */
  retryAfter: z.int().min(1).optional(),
});
export type ErrorReply = z.infer<typeof ErrorReply>;

export type CommandReply<Data = unknown> = { ok: true; data: Data } | ErrorReply;
