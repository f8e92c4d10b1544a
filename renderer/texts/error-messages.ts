/** The sentence that a teacher reads for each error code. */

import { BUSY_WAIT_SECONDS, type ErrorReply, type IpcErrorCode } from "#core/base/errors.ts";
import { MAX_DOCUMENT_PAGES } from "#core/documents/vocabulary.ts";
import { ExportCheckCode } from "#core/exam/export.ts";
import { appMessages } from "./app-messages.ts";
import { appTexts } from "./app-texts.ts";
import { exportCheckLabels } from "./exam-labels.ts";
import { examMessages } from "./exam-messages.ts";
import { examFieldName, invalidInputMessage, teachFieldName } from "./field-names.ts";
import { teachTexts } from "./teach-texts.ts";

type ErrorDetails = Pick<ErrorReply, "params" | "retryAfter">;

/**
 * An error has ended its work, so none of these promises another try. Exams, lesson plans and decks share three codes,
 * which read as an exam's here.
 */
const errorMessages: Record<IpcErrorCode, (details: ErrorDetails) => string> = {
  RATE_LIMITED: ({ retryAfter }) => appMessages.tooBusy(retryAfter ?? BUSY_WAIT_SECONDS.RATE_LIMITED),
  IN_FLIGHT_LIMIT: ({ retryAfter }) => appMessages.tooBusy(retryAfter ?? BUSY_WAIT_SECONDS.IN_FLIGHT_LIMIT),
  BUDGET_EXCEEDED: () => appMessages.budgetExceeded,
  AI_DISABLED: () => appMessages.aiDisabled,
  AI_OVERLOADED: ({ retryAfter }) => appMessages.stillOverloaded(retryAfter ?? BUSY_WAIT_SECONDS.AI_OVERLOADED),
  AI_UPSTREAM_ERROR: () => appTexts.aiUpstream,
  AI_REFUSED: () => appMessages.aiRefused,
  AI_LIMIT_REACHED: () => appMessages.aiLimit,
  CONTRACT_MISMATCH: () => appMessages.partDropped,
  INVALID_INPUT: ({ params }) => invalidInputMessage(params?.field),
  INTERNAL_ERROR: ({ params }) =>
    params?.reference === undefined ? appTexts.appError : appMessages.internalError(params.reference),
  FEEDBACK_QUEUE_FULL: () => appTexts.reportQueueFull,
  NOT_FOUND: () => appTexts.appError,
  BRIDGE_FAILED: () => appTexts.bridgeFailed,
  IPC_MISMATCH: () => appTexts.appError,
  CONNECTION_FAILED: () => appMessages.serverUnreachable,
  CONNECTION_LOST: () => appMessages.brokenOff,
  ENCRYPTION_UNAVAILABLE: () => appTexts.appError,
  PROJECT_NOT_FOUND: () => appTexts.projectGone,
  PROJECT_ARCHIVED: () => appTexts.archivedReadOnly,
  PROJECT_AI_OFF: () => appTexts.appError,
  JOBS_RUNNING: ({ params }) => appMessages.jobsRunning(params?.count ?? 1),
  CONFIRMATION_MISMATCH: () => appTexts.confirmationMismatch,
  CONVERSATION_NOT_FOUND: () => appTexts.conversationGone,
  CONVERSATION_BUSY: () => appTexts.conversationBusy,
  STORE_FAILED: () => appTexts.storeFailed,
  SIGN_OUT_INCOMPLETE: () => appTexts.signOutIncomplete,
  SIGN_OUT_RUNNING: () => appTexts.appError,
  ARTIFACT_NOT_FOUND: () => appTexts.examGone,
  VERSION_NOT_FOUND: () => appTexts.versionGone,
  VERSION_STALE: () => appTexts.versionStale,
  VERSION_APPROVED: () => appTexts.versionApproved,
  EXAM_INVALID: ({ params }) => appTexts.examInvalid(examFieldName(params?.field)),
  JOB_RUNNING: () => appTexts.jobRunning,
  APPROVAL_BLOCKED: () => appTexts.approvalBlocked,
  EXPORT_FAILED: ({ params }) => {
    if (params?.field === "file") return appTexts.exportNotWritten;
    const check = ExportCheckCode.safeParse(params?.field);
    return check.success ? examMessages.exportCheckFailed(exportCheckLabels[check.data]) : appTexts.exportFailed;
  },
  LESSON_INVALID: ({ params }) => appTexts.lessonInvalid(teachFieldName(params?.field)),
  DECK_INVALID: ({ params }) => appTexts.deckInvalid(teachFieldName(params?.field)),
  DOCUMENT_NOT_FOUND: () => appTexts.documentGone,
  DOCUMENT_UNSUPPORTED: () => appTexts.documentUnsupported,
  DOCUMENT_ENCRYPTED: () => appMessages.documentEncrypted,
  DOCUMENT_TOO_LARGE: ({ params }) =>
    params?.count === undefined ? appTexts.documentTooLargeNoLimit : appTexts.documentTooLarge(params.count),
  DOCUMENT_TOO_MANY_PAGES: ({ params }) => appTexts.documentTooManyPages(params?.count ?? MAX_DOCUMENT_PAGES),
  DOCUMENT_UNREADABLE: () => appTexts.documentUnreadable,
  SAMPLE_ARTIFACT: () => appTexts.sampleArtifact,
  DECK_LOGO_INVALID: () => appMessages.deckLogoInvalid,
  DECK_PPTX_NO_THEME: () => appMessages.deckPptxNoTheme,
  UPDATE_UNAVAILABLE: () => appTexts.updateUnavailable,
  AI_SOURCE_MISSING: () => appTexts.noAiSourceLock,
  LOCAL_AI_MISSING: () => appTexts.localAiMissing,
  LOCAL_AI_FAILED: () => appTexts.localAiFailed,
  DECK_LOOK_UNREADABLE: () => appTexts.deckLookUnreadable,
  DIALOG_OPEN: () => appTexts.dialogOpen,
  DIALOG_UNAVAILABLE: () => appTexts.dialogUnavailable,
};

/** Takes a failed reply's details; what is missing has a default. */
export const errorMessage = (code: IpcErrorCode, details: ErrorDetails = {}) => errorMessages[code](details);

const teachErrors: Partial<Record<IpcErrorCode, string>> = {
  ARTIFACT_NOT_FOUND: teachTexts.teachGone,
  VERSION_STALE: teachTexts.versionStale,
  JOB_RUNNING: teachTexts.jobRunning,
};

/** `errorMessage` for lesson plans and decks. */
export const teachErrorText = (code: IpcErrorCode, details?: ErrorDetails) =>
  teachErrors[code] ?? errorMessage(code, details);
