/** What an exchange with the backend service comes to. A failure on the wire is a value like any other. */
import type { z } from "zod";
import { BackendErrorBody } from "#core/ai/backend.ts";
import type { BackendErrorCode, ErrorParams } from "#core/base/errors.ts";
import type { MoneyAmount, TokenUsage } from "#core/base/values.ts";
import { readJson } from "#data/base/json-column.ts";
import { fieldParams } from "../../host/command-host.ts";

/** "CONNECTION_FAILED": the backend was not reached, or not understood. "CONNECTION_LOST": an exchange broke off. */
type ConnectionCode = "CONNECTION_FAILED" | "CONNECTION_LOST";
/** What keeps AI work from its source on this side of any network. */
type SourceCode = "AI_SOURCE_MISSING" | "LOCAL_AI_MISSING" | "LOCAL_AI_FAILED";

export const isConnectionCode = (code: string): code is ConnectionCode =>
  code === "CONNECTION_FAILED" || code === "CONNECTION_LOST";

export interface Refusal<Code = never> {
  code: BackendErrorCode | ConnectionCode | Code;
  /** Seconds, at least 1. */
  retryAfter?: number;
  params?: ErrorParams;
}

/** `transport`: no complete reply came. */
export type BackendReply<Data> = { ok: true; data: Data } | ({ ok: false; transport?: true } & Refusal);

/** `billed`: the backend may have charged for the call, although it failed. */
type Charge = { billed: boolean; usage?: TokenUsage; amount?: MoneyAmount | null };

export type SkillCallFailure = { ok: false } & Refusal<SourceCode> & Charge;
export type SkillCallResult<Result = unknown> =
  { ok: true; result: Result; promptVersion: string; usage: TokenUsage; amount: MoneyAmount | null } | SkillCallFailure;

/** How a streamed answer ended. `transport` asks the caller to report the connection as failed. */
export type StreamOutcome =
  | { kind: "finished"; last: "done" | "error" }
  | ({ kind: "refused"; transport?: true } & Refusal<SourceCode>)
  | { kind: "aborted" }
  | { kind: "lost"; transport?: true };

/** What the platform's HTTP client calls a connection that was made and then broke. */
const BROKEN_CONNECTION = ["UND_ERR_SOCKET", "UND_ERR_CLOSED", "ECONNRESET", "EPIPE"];

/** Tells from the error of a request whether it may have arrived. */
export function transportFailure(error: unknown): ConnectionCode {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const broken = "code" in cause && BROKEN_CONNECTION.includes(String(cause.code));
    if (broken || cause.name === "TimeoutError") return "CONNECTION_LOST";
  }
  return "CONNECTION_FAILED";
}

/** Null for a text that is no JSON, or not of this schema. */
export const readBody = <Data>(schema: z.ZodType<Data>, text: string) => readJson(schema, text, null);

/** Reads the body of a reply that is no success. */
export function readErrorBody(text: string): { refusal: Refusal; charge: Charge } {
  const body = readBody(BackendErrorBody, text);
  if (!body) return { refusal: { code: "CONNECTION_FAILED" }, charge: { billed: false } };
  const { code, retryAfter, usage, amount = null } = body;
  return {
    refusal: { code, ...(retryAfter ? { retryAfter } : {}), ...paramsOf(body) },
    charge: usage ? { billed: true, usage, amount } : { billed: false },
  };
}

/** The backend's own words never reach the teacher; only a reference to quote, or the name of a field. */
function paramsOf({ code, message, fields }: BackendErrorBody): { params?: ErrorParams } {
  if (code === "INVALID_INPUT") return fieldParams(fields?.[0]);
  const reference = code === "INTERNAL_ERROR" && /Mã tham chiếu ([0-9a-f]{8})(?![0-9a-f])/.exec(message)?.[1];
  return reference ? { params: { reference } } : {};
}
