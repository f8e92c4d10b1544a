/** The steps of a job: one for each attempt at an AI call, with what it used and what it cost. */
import type { DatabaseSync } from "node:sqlite";
import { BACKEND_ERROR_CODES, type BackendErrorCode } from "#core/base/errors.ts";
import { MoneyAmount, NO_USAGE, Sha256Hex, SkillId, TokenUsage } from "#core/base/values.ts";
import { STEP_STATUSES, type StepStatus } from "#core/base/vocabularies.ts";
import { flag, integer, type Row, sql, text, textOrNull, transaction, word } from "../base/database.ts";
import { InvalidInputError, JobFinishedError } from "../base/errors.ts";
import { accepts, checkFields, isPositiveInteger, matches } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";
import { findJob, findJobOrThrow, isFinalJobStatus } from "./jobs.ts";

/**
 * A step as read from its row. Within a job, `seq` and `attempt` together identify it, so a retry
 * is a new record with the same `seq`.
 */
export type JobStepRecord = {
  id: number;
  jobId: string;
  seq: number;
  attempt: number;
  skillId: string;
  status: StepStatus;
  cacheUsed: boolean;
  contentHash: string | null;
  promptVersion: string | null;
  model: string | null;
  usage: TokenUsage;
  /**
   * Kept as text, and null when no amount was given.
   */
  amount: string | null;
  billed: boolean;
  errorCode: string | null;
  startedAt: string | null;
  /**
   * Null until finishJobStep closes the step.
   */
  endedAt: string | null;
};

/**
 * The one place where columns become fields. Each value passes through a reader for its type, and
 * `status` is read against the list of known words.
 */
const toStep = (row: Row): JobStepRecord => ({
  id: integer(row.id),
  jobId: text(row.job_id),
  seq: integer(row.seq),
  attempt: integer(row.attempt),
  skillId: text(row.skill_id),
  status: word(STEP_STATUSES, row.status),
  cacheUsed: flag(row.cache_used),
  contentHash: textOrNull(row.content_hash),
  promptVersion: textOrNull(row.prompt_version),
  model: textOrNull(row.model),
  usage: {
    inputTokens: integer(row.input_tokens),
    outputTokens: integer(row.output_tokens),
    cacheWriteTokens: integer(row.cache_write_tokens),
    cacheReadTokens: integer(row.cache_read_tokens),
  },
  amount: textOrNull(row.amount),
  billed: flag(row.billed),
  errorCode: textOrNull(row.error_code),
  startedAt: textOrNull(row.started_at),
  endedAt: textOrNull(row.ended_at),
});

/** What a call that failed or was stopped may still have used; it costs money only when it was billed. */
type Spent = { billed?: boolean; usage?: TokenUsage; amount?: string | null };

/** How an attempt ended. "cached": answered without a call. */
export type StepOutcome =
  | { kind: "done"; promptVersion: string; usage: TokenUsage; amount: string | null; model?: string | null }
  | { kind: "cached" }
  | ({ kind: "error"; errorCode: BackendErrorCode } & Spent)
  | ({ kind: "interrupted" | "cancelled" } & Spent);

export function findJobStep(db: DatabaseSync, id: number) {
  const row = sql(db, "SELECT * FROM job_step WHERE id = ?").get(id);
  return row ? toStep(row) : null;
}

/**
 * Attempts at the same step stand next to each other, in the order they were made. For an unknown
 * job the result is the empty value from findJob, not an object with an empty list.
 */
export function readJobWithSteps(db: DatabaseSync, id: string) {
  const job = findJob(db, id);
  const steps = sql(db, "SELECT * FROM job_step WHERE job_id = ? ORDER BY seq, attempt").all(id).map(toStep);
  return job && { job, steps };
}

type NewStep = {
  jobId: string;
  seq: number;
  attempt?: number;
  skillId: string;
  contentHash?: string | null;
  promptVersion?: string | null;
  status?: "pending" | "running";
};

/**
 * Adds a step to a job that is still open and returns it as stored. A step begun as "pending" gets
 * no start time.
 */
export function startJobStep(db: DatabaseSync, step: NewStep, at: Date) {
  const { jobId, seq, attempt = 1, skillId, contentHash = null, promptVersion = null, status = "running" } = step;
  checkFields({
    seq: isPositiveInteger(seq),
    attempt: isPositiveInteger(attempt),
    skillId: accepts(SkillId, skillId) && skillId.length <= 50,
    contentHash: accepts(Sha256Hex.nullable(), contentHash),
    promptVersion: accepts(Sha256Hex.nullable(), promptVersion),
    status: ["pending", "running"].includes(status),
  });
  const time = toIsoTimestamp(at);
  // The job's status is read in the same transaction as the insert, so the step is added to the
  // state that was checked.
  return transaction(db, () => {
    const job = findJobOrThrow(db, jobId);
    if (isFinalJobStatus(job.status)) throw new JobFinishedError(jobId, job.status);
    // A step that already exists under the same job, seq and attempt is left untouched and shows
    // as zero changes. That must be tested before lastInsertRowid is used, since an insert that
    // did nothing does not set it.
    const { changes, lastInsertRowid } = sql(
      db,
      `INSERT INTO job_step (job_id, seq, attempt, skill_id, status, content_hash, prompt_version, started_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (job_id, seq, attempt) DO NOTHING`,
    ).run(jobId, seq, attempt, skillId, status, contentHash, promptVersion, status === "running" ? time : null);
    if (changes === 0) throw new InvalidInputError(["seq", "attempt"]);
    return findStepOrThrow(db, Number(lastInsertRowid));
  });
}

/** Ends a step once. The status of its job is the caller's business. */
export function finishJobStep(db: DatabaseSync, id: number, outcome: StepOutcome, at: Date) {
  // The outcome is checked by itself before the database is touched; whether the step is still
  // open is checked inside the transaction.
  checkOutcome(outcome);
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const open = findStepOrThrow(db, id);
    // A second ending is refused, so the recorded cost and end time cannot be overwritten. A
    // pending step may end without ever having run.
    if (open.status !== "pending" && open.status !== "running") throw new InvalidInputError(["stepId"]);
    // Fields that changesOf leaves out keep their stored values, because the update below writes
    // all of these columns each time.
    const step = { ...open, ...changesOf(outcome, open) };
    const { inputTokens, outputTokens, cacheWriteTokens, cacheReadTokens } = step.usage;
    sql(
      db,
      `UPDATE job_step SET status = ?, cache_used = ?, billed = ?, error_code = ?, prompt_version = ?, model = ?,
         input_tokens = ?, output_tokens = ?, cache_write_tokens = ?, cache_read_tokens = ?, amount = ?, ended_at = ?
       WHERE id = ?`,
    ).run(
      step.status,
      Number(step.cacheUsed),
      Number(step.billed),
      step.errorCode,
      step.promptVersion,
      step.model,
      inputTokens,
      outputTokens,
      cacheWriteTokens,
      cacheReadTokens,
      step.amount,
      time,
      id,
    );
    return findStepOrThrow(db, id);
  });
}

/**
 * Reports an unknown id as invalid input under "stepId", the same name that finishJobStep gives
 * for a step already ended.
 */
function findStepOrThrow(db: DatabaseSync, id: number) {
  const step = findJobStep(db, id);
  if (!step) throw new InvalidInputError(["stepId"]);
  return step;
}

/**
 * Guards at run time what the types promise. Each kind has its own rules, and a failure names the
 * offending fields.
 */
function checkOutcome(outcome: StepOutcome) {
  switch (outcome.kind) {
    case "done":
      return checkFields({
        promptVersion: accepts(Sha256Hex, outcome.promptVersion),
        usage: accepts(TokenUsage, outcome.usage),
        amount: accepts(MoneyAmount.nullable(), outcome.amount),
        model: outcome.model == null || matches(/^[A-Za-z0-9._-]{1,100}$/, outcome.model),
      });
    case "cached":
      return;
    case "error":
      return checkFields({
        errorCode: BACKEND_ERROR_CODES.includes(outcome.errorCode),
        usage: accepts(TokenUsage.optional(), outcome.usage),
        amount: isAmountPossible(outcome),
      });
    // Stricter than "error": usage is accepted here only together with billed: true, whereas a
    // failed call may report usage without being billed.
    case "interrupted":
    case "cancelled":
      return checkFields({
        usage:
          accepts(TokenUsage.optional(), outcome.usage) && (outcome.usage === undefined || outcome.billed === true),
        amount: isAmountPossible(outcome),
      });
    // Reached only by a kind outside the type, which is then reported as an invalid "kind".
    default:
      return checkFields({ kind: false });
  }
}

/**
 * No amount is fine in any case. An amount such as "0.5" without billed: true is refused, even if
 * it is well formed.
 */
const isAmountPossible = ({ amount = null, billed }: Spent) =>
  amount === null || (billed === true && accepts(MoneyAmount, amount));

/**
 * Turns a checked outcome into the fields to overwrite. What a kind does not mention stays as it
 * was in the open step.
 */
function changesOf(outcome: StepOutcome, open: JobStepRecord): Partial<JobStepRecord> {
  switch (outcome.kind) {
    case "done": {
      const { promptVersion, usage, amount, model = null } = outcome;
      return { status: "done", cacheUsed: false, billed: true, errorCode: null, promptVersion, model, usage, amount };
    }
    // Prompt version, usage, amount and the billed flag are left alone, since no call was made.
    case "cached":
      return { status: "done", cacheUsed: true };
    case "error": {
      // Missing usage and amount are reset here, not taken from the open step. The prompt version
      // is not among the changes, so the one given at the start remains.
      const { errorCode, billed = false, usage = NO_USAGE, amount = null } = outcome;
      return { status: "error", cacheUsed: false, billed, errorCode, model: null, usage, amount };
    }
    default: {
      // Here the stored usage and amount are the fallback, and a step once marked as billed stays
      // billed. Defaults replace only undefined, so an explicit null amount clears the stored one.
      const { kind, billed = false, usage = open.usage, amount = open.amount } = outcome;
      return { status: kind, billed: open.billed || billed, usage, amount };
    }
  }
}
