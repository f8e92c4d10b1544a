/**
 * An answer of the assistant while it is being written: the events that the backend streams to the main process, and
 * those that the main process passes on to the interface.
 */
import { z } from "zod";
import { BACKEND_ERROR_CODES, ErrorParams, IpcErrorCode } from "../base/errors.ts";
import { Count, JobId, MoneyAmount, PositiveInt, Sha256Hex, TokenUsage } from "../base/values.ts";
import { AssistantBlock } from "./blocks.ts";

/** The backend's answer has one event on each line; blank lines mean nothing. */
export const NDJSON_CONTENT_TYPE = "application/x-ndjson";

/** The model finished, reached the limit of the skill, or refused. */
export const STOP_REASONS = ["end", "max_tokens", "refusal"] as const;
export const StopReason = z.enum(STOP_REASONS);
export type StopReason = z.infer<typeof StopReason>;

const Delta = z.strictObject({ type: z.literal("delta"), text: z.string().min(1) });
const FinishedBlock = z.strictObject({ type: z.literal("block"), block: AssistantBlock });
const Done = z.strictObject({
  type: z.literal("done"),
  stop: StopReason,
  /** How many parts of the answer were left out. */
  dropped: Count,
  usage: TokenUsage,
  amount: MoneyAmount.nullable(),
});

/** A stream ends with exactly one "done" or "error"; one that ends otherwise is invalid. */
export const BackendStreamEvent = z.discriminatedUnion("type", [
  Delta,
  FinishedBlock,
  Done.extend({ promptVersion: Sha256Hex }),
  z.strictObject({
    type: z.literal("error"),
    code: z.enum(BACKEND_ERROR_CODES),
    message: z.string().min(1),
    usage: TokenUsage.optional(),
    amount: MoneyAmount.nullish(),
  }),
]);
export type BackendStreamEvent = z.infer<typeof BackendStreamEvent>;

/** The events that carry the answer itself. */
export type ReplyEvent = Extract<BackendStreamEvent, { type: "delta" | "block" }>;

/** After these refusals an answer waits and is asked for again. */
export const WAITING_CODES = ["IN_FLIGHT_LIMIT", "RATE_LIMITED", "AI_OVERLOADED"] as const;
export const WaitingCode = z.enum(WAITING_CODES);
export type WaitingCode = z.infer<typeof WaitingCode>;

/** An answer ends with exactly one "done", "stopped" or "error". */
export const AssistantStreamEvent = z.discriminatedUnion("type", [
  Delta,
  FinishedBlock,
  z.strictObject({ type: z.literal("waiting"), code: WaitingCode, seconds: z.int().min(1).max(600) }),
  Done,
  /** By the teacher. */
  z.strictObject({ type: z.literal("stopped") }),
  z.strictObject({
    type: z.literal("error"),
    code: IpcErrorCode,
    params: ErrorParams.optional(),
    /** The failed call was charged. */
    billed: z.boolean(),
  }),
]);
export type AssistantStreamEvent = z.infer<typeof AssistantStreamEvent>;

/** What travels on the stream channel. Either side drops what fails the record. */
export const AssistantStreamEnvelope = z.strictObject({
  callId: JobId,
  conversationId: PositiveInt,
  event: AssistantStreamEvent,
});
export type AssistantStreamEnvelope = z.infer<typeof AssistantStreamEnvelope>;
