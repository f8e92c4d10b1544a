/**
 * The only code that speaks to the backend service. No operation throws for what happens on the wire, and none tries
 * again: what a failure means is for the caller to decide. Without a token nothing is sent.
 */
import { z } from "zod";
import {
  CostEstimate,
  type CostEstimateRequest,
  contractGeneration,
  GENERATION_HEADER,
  JOB_ID_HEADER,
  JobUsage,
  MonthlyUsage,
  PromptVersions,
  SkillResult,
} from "#core/ai/backend.ts";
import { FeedbackReceipt, type FeedbackReport } from "#core/app/feedback.ts";
import { ASSISTANT_SKILL_ID } from "#core/assistant/input.ts";
import { cleanAnswer } from "../clean-answer.ts";
import {
  type BackendReply,
  readBody,
  readErrorBody,
  type SkillCallResult,
  type StreamOutcome,
  transportFailure,
} from "./replies.ts";
import { followStream, type StreamListener } from "./stream.ts";

/** Opens the backend service; null on a machine without an account. */
export type Token = string | null;

export interface SkillCall<Result> {
  token: Token;
  skillId: string;
  /** The backend sums the usage under it. */
  jobId: string;
  input: unknown;
  /** What the result must pass. */
  output: z.ZodType<Result>;
  signal: AbortSignal;
}

export interface ChatCall {
  token: Token;
  callId: string;
  input: unknown;
  signal: AbortSignal;
  onEvent: StreamListener;
}

interface BackendOptions {
  /** Without a slash at its end. */
  baseUrl: string;
  requestTimeoutMs?: number;
  skillCallTimeoutMs?: number;
  streamTimeoutMs?: number;
  streamIdleMs?: number;
  fetchImpl?: typeof fetch;
}

/** A request with a body is a POST. */
type Request = { path: string; token?: string; jobId?: string; body?: unknown };

const HEALTH_TIMEOUT_MS = 2500;
const AnySkillResult = SkillResult(z.unknown());

export function BackendClient({
  baseUrl,
  requestTimeoutMs = 15_000,
  skillCallTimeoutMs = 200_000,
  streamTimeoutMs = 200_000,
  streamIdleMs = 60_000,
  fetchImpl = fetch,
}: BackendOptions) {
  const closed = new AbortController();

  const send = ({ path, token, jobId, body }: Request, signal: AbortSignal) =>
    fetchImpl(baseUrl + path, {
      method: body === undefined ? "GET" : "POST",
      headers: {
        [GENERATION_HEADER]: String(contractGeneration),
        ...(token !== undefined && { authorization: `Bearer ${token}` }),
        ...(body !== undefined && { "content-type": "application/json" }),
        ...(jobId !== undefined && { [JOB_ID_HEADER]: jobId }),
      },
      body: JSON.stringify(body),
      signal,
    });

  /** Sends a request and reads its whole reply; throws when the time is up or the signal fires. */
  async function exchange(request: Request, timeoutMs: number, signal: AbortSignal) {
    signal.throwIfAborted();
    const late = new AbortController();
    const timer = setTimeout(() => late.abort(new DOMException("", "TimeoutError")), timeoutMs);
    try {
      const response = await send(request, AbortSignal.any([signal, late.signal]));
      return { ok: response.ok, status: response.status, text: await response.text() };
    } finally {
      clearTimeout(timer);
    }
  }

  async function ask<Data>(
    token: Token,
    path: string,
    schema: z.ZodType<Data>,
    body?: unknown,
  ): Promise<BackendReply<Data>> {
    if (token === null) return { ok: false, code: "CONNECTION_FAILED" };
    try {
      const { ok, text } = await exchange({ path, token, body }, requestTimeoutMs, closed.signal);
      if (!ok) return { ok: false, ...readErrorBody(text).refusal };
      const data = readBody(schema, text);
      return data === null ? { ok: false, code: "CONNECTION_FAILED" } : { ok: true, data };
    } catch (error) {
      return { ok: false, code: transportFailure(error), transport: true };
    }
  }

  async function callSkill<Result>(call: SkillCall<Result>): Promise<SkillCallResult<Result>> {
    const { token, skillId, jobId, input, output, signal } = call;
    if (token === null) return { ok: false, code: "CONNECTION_FAILED", billed: false };
    const request = { path: `/v1/skills/${encodeURIComponent(skillId)}`, token, jobId, body: input };
    let reply: { ok: boolean; text: string };
    try {
      reply = await exchange(request, skillCallTimeoutMs, signal);
    } catch (error) {
      // A call that may have reached the model counts as billed.
      const code = signal.aborted ? "CONNECTION_LOST" : transportFailure(error);
      return { ok: false, code, billed: code === "CONNECTION_LOST" };
    }
    if (!reply.ok) {
      const { refusal, charge } = readErrorBody(reply.text);
      return { ok: false, ...refusal, ...charge };
    }
    const answer = readBody(AnySkillResult, reply.text);
    if (!answer) return { ok: false, code: "CONNECTION_FAILED", billed: true };
    const result = output.safeParse(cleanAnswer(answer.result));
    return result.success
      ? { ok: true, ...answer, result: result.data }
      : { ok: false, code: "CONTRACT_MISMATCH", billed: true, usage: answer.usage, amount: answer.amount };
  }

  async function streamChat({ token, callId, input, signal, onEvent }: ChatCall): Promise<StreamOutcome> {
    if (token === null) return { kind: "refused", code: "CONNECTION_FAILED" };
    const request = { path: `/v1/skills/${ASSISTANT_SKILL_ID}/stream`, token, jobId: callId, body: input };
    return followStream({
      send: (stop) => send(request, stop),
      signal,
      onEvent,
      totalMs: streamTimeoutMs,
      idleMs: streamIdleMs,
    });
  }

  return {
    usageMe: (token: Token) => ask(token, "/v1/usage/me", MonthlyUsage),
    jobUsage: (token: Token, jobId: string) => ask(token, `/v1/usage/jobs/${encodeURIComponent(jobId)}`, JobUsage),
    promptVersions: (token: Token) => ask(token, "/v1/prompt-versions", PromptVersions),
    estimate: (token: Token, request: CostEstimateRequest) => ask(token, "/v1/estimate", CostEstimate, request),
    feedback: (token: Token, report: FeedbackReport) => ask(token, "/v1/feedback", FeedbackReceipt, report),
    callSkill,
    streamChat,
    health: () =>
      exchange({ path: "/healthz" }, HEALTH_TIMEOUT_MS, closed.signal).then(
        ({ status }) => status === 200,
        () => false,
      ),
    /** Ends all reads and probes, for good. Skill calls and streams end by their own signals. */
    close: () => closed.abort(),
  };
}
export type BackendClient = ReturnType<typeof BackendClient>;
