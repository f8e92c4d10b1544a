/** Answers one request to the development backend. It is as strict about what it is sent as the real service. */
import { hash } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import { type BackendErrorBody, CostEstimateRequest, GENERATION_HEADER, JOB_ID_HEADER } from "#core/ai/backend.ts";
import { SKILL_IDS } from "#core/ai/skills.ts";
import { FeedbackReport } from "#core/app/feedback.ts";
import { ASSISTANT_SKILL_ID, ChatInput } from "#core/assistant/input.ts";
import { type BackendStreamEvent, NDJSON_CONTENT_TYPE } from "#core/assistant/stream.ts";
import type { BackendErrorCode } from "#core/base/errors.ts";
import { JobId } from "#core/base/values.ts";
import { readJson } from "#data/base/json-column.ts";
import type { Ledger } from "./ledger.ts";
import type { Received, Target, Twist, Twists } from "./twists.ts";

/**
 * Answers one HTTP request: the request line picks a target, and the request is recorded and gets
 * its twist before its token is looked at. An `Exchange` then carries request, twist and response
 * through the helpers. A `Refusal` thrown while answering becomes an error body with its status
 * or, in a stream that has begun, its last line. A skill call has its input checked before it is
 * admitted, so input that fails is never charged. The assistant streams its answer in lines; other
 * targets get one JSON body.
 */
type Backend = { token: string; paceMs: number; ledger: Ledger; take: Twists["take"] };
type Exchange = { request: Received; twist: Twist; response: ServerResponse; backend: Backend };

/**
 * Tested against the method, a space and the raw URL. The patterns are anchored, so a query string
 * spoils the match: `GET /healthz?x=1` finds no target and gets 404.
 */
const ENDPOINTS: [pattern: RegExp, target: Target][] = [
  [/^GET \/healthz$/, "health"],
  [/^GET \/v1\/usage\/me$/, "usage"],
  [/^GET \/v1\/usage\/jobs\/[\w-]+$/, "jobUsage"],
  [/^GET \/v1\/prompt-versions$/, "promptVersions"],
  [/^POST \/v1\/estimate$/, "estimate"],
  [/^POST \/v1\/feedback$/, "feedback"],
  [/^POST \/v1\/skills\/assistant\.chat\/stream$/, ASSISTANT_SKILL_ID],
];

const targetOf = (line: string) =>
  ENDPOINTS.find(([pattern]) => pattern.test(line))?.[1] ?? SKILL_IDS.find((id) => line === `POST /v1/skills/${id}`);

/** Every other code goes with 503. */
const STATUSES: Partial<Record<BackendErrorCode, number>> = {
  INVALID_INPUT: 400,
  BUDGET_EXCEEDED: 402,
  RATE_LIMITED: 429,
  IN_FLIGHT_LIMIT: 429,
  INTERNAL_ERROR: 500,
};

const REFUSAL_MESSAGE = "Máy chủ minh họa từ chối yêu cầu này. Mã tham chiếu 0badc0de.";

/** No real prompt has such a version, so a made-up answer never comes out of the cache for a real AI. */
const promptVersionOf = (skillId: string) => hash("sha256", `development backend: ${skillId}`);

class Refusal extends Error {
  readonly body: BackendErrorBody;

  constructor(code: BackendErrorCode, details: Partial<BackendErrorBody> = {}) {
    super(code);
    this.body = { code, message: REFUSAL_MESSAGE, ...details };
  }
}

/**
 * Hands back the parsed value, not the one passed in. A failure names each faulty field by its
 * dotted path: `["items", 0, "id"]` becomes `items.0.id`.
 */
function checked<Value>(schema: z.ZodType<Value>, value: unknown) {
  const { success, data, error } = schema.safeParse(value);
  if (!success) throw new Refusal("INVALID_INPUT", { fields: error.issues.map((issue) => issue.path.join(".")) });
  return data;
}

export async function respond(incoming: IncomingMessage, response: ServerResponse, backend: Backend) {
  const { method, url: path = "", headers } = incoming;
  const send = (status: number, body: string, contentType = "application/json") =>
    response.writeHead(status, { "content-type": contentType }).end(body);
  const target = targetOf(`${method} ${path}`);
  if (!target) return void send(404, "{}");

  const request = { target, path, headers, body: readJson(z.unknown(), await text(incoming), undefined) };
  // Comes before the token check, so a request with a wrong token is still recorded and uses up a
  // queued twist. One without a target is not recorded.
  const twist = backend.take(request);
  if (target !== "health" && headers.authorization !== `Bearer ${backend.token}`) return void send(401, "{}");
  // Bypasses `interfere` and the ledger, so the twist's other switches have no effect and nothing
  // is charged. An undefined content type falls back to JSON through the default of `send`.
  if (twist.raw) return void send(twist.raw.status ?? 200, twist.raw.body, twist.raw.contentType);

  const exchange = { request, twist, response, backend };
  try {
    // A missing header is undefined and fails the schema too, which gives 400.
    if (target !== "health") checked(z.string().regex(/^\d+$/), headers[GENERATION_HEADER]);
    if (target === ASSISTANT_SKILL_ID) await streamAnswer(exchange);
    else send(200, JSON.stringify(await replyTo(exchange)));
  } catch (error) {
    // Also lets through what `interfere` throws for a dropped connection; the server's handler
    // finds the response destroyed and logs nothing.
    if (!(error instanceof Refusal)) throw error;
    // Once the first lines of a stream are out, the status can't change, so the refusal travels as
    // the closing event.
    if (response.headersSent) {
      const { code, message, usage, amount } = error.body;
      response.end(lineOf({ type: "error", code, message, usage, amount }));
    } else send(STATUSES[error.body.code] ?? 503, JSON.stringify(error.body));
  }
}

/** Does to an answer what its twist says. `charge` books the call. */
async function interfere({ request, twist, response }: Exchange, charge?: () => Partial<BackendErrorBody>) {
  await twist.until?.(request);
  // `billed` counts only where a `charge` was passed, that is for skills. The cost joins the error
  // body; otherwise the spread adds nothing.
  if (twist.refuse) throw new Refusal(twist.refuse, { retryAfter: twist.retryAfter, ...(twist.billed && charge?.()) });
  if (!twist.drop) return;
  charge?.();
  throw response.destroy();
}

const twisted = ({ twist, request }: Exchange, madeUp: unknown) =>
  twist.result ? twist.result(madeUp, request.body) : madeUp;

/**
 * Keeps the replies as functions, so only the requested one runs, and only after the twist: a
 * refusal or a drop wins over a body that would fail its check. Targets without an entry are
 * skills.
 */
async function replyTo(exchange: Exchange) {
  const { request, backend } = exchange;
  const endpoints: Partial<Record<Target, () => unknown>> = {
    health: () => ({}),
    usage: backend.ledger.monthlyUsage,
    jobUsage: () => backend.ledger.jobUsage(checked(JobId, request.path.split("/").at(-1))),
    promptVersions: () => Object.fromEntries(SKILL_IDS.map((id) => [id, promptVersionOf(id)])),
    estimate: () => backend.ledger.estimate(checked(CostEstimateRequest, request.body)),
    feedback: () => checked(FeedbackReport, request.body) && { feedbackCode: "PH-0000-0001" },
  };
  const endpoint = endpoints[request.target];
  if (!endpoint) return answerSkill(exchange);
  await interfere(exchange);
  return twisted(exchange, endpoint());
}

/** Admits a call of a skill, and answers the way to charge for it, once. One that breaks off is charged too. */
function admit({ request, response, backend: { ledger } }: Exchange) {
  const jobId = checked(JobId, request.headers[JOB_ID_HEADER]);
  if (ledger.isBlocked()) throw new Refusal("BUDGET_EXCEEDED");
  let cost: ReturnType<Ledger["charge"]> | undefined;
  // The first call fixes the cost and later ones get the same back. If the client leaves during
  // the wait, the listener charges for an empty output, and the later `charge(result)` books
  // nothing more.
  const charge = (output: unknown = "") => (cost ??= ledger.charge(jobId, request.target, request.body, output));
  // A close before `end` was called means that the call broke off. A refusal does end the
  // response, so it costs nothing unless it is billed.
  response.on("close", () => !response.writableEnded && charge());
  return charge;
}

async function answerSkill(exchange: Exchange) {
  const { request, twist, backend } = exchange;
  const answer = (await import("./answers/table.ts")).ANSWERS[request.target];
  // A twist with a `result` can stand in for a skill that has no entry in the table; `madeUp` is
  // then undefined. Otherwise the refusal goes out with 503.
  if (!answer && !twist.result) throw new Refusal("AI_DISABLED");
  const madeUp = answer?.write(checked(answer.input, request.body));
  const charge = admit(exchange);
  await interfere(exchange, charge);
  await wait(backend.paceMs);
  const result = twisted(exchange, madeUp);
  return { result, promptVersion: promptVersionOf(request.target), ...charge(result) };
}

const lineOf = (event: BackendStreamEvent) => `${JSON.stringify(event)}\n`;

/** A model writes a few words at a time. */
const piecesOf = (text: string) => text.match(/.{1,24}/gsu) ?? [];
/** So many of them take as long as the answer of another skill. */
const PIECES_PER_PACE = 40;

/**
 * Makes the whole answer and its events before it writes the first, so a refusal up to there still
 * gets its own status.
 */
async function streamAnswer(exchange: Exchange) {
  const { request, twist, response, backend } = exchange;
  const { CHAT_ANSWER } = await import("./answers/table.ts");
  const input = checked(ChatInput, request.body);
  const charge = admit(exchange);
  const answer = String(twisted(exchange, CHAT_ANSWER.write(input)));
  const reader = CHAT_ANSWER.reader(input);
  const events = [...piecesOf(answer).flatMap((piece) => reader.push(piece)), ...reader.end()];
  const write = (event: BackendStreamEvent) => new Promise((sent) => response.write(lineOf(event), sent));
  // With `afterEvents` of 3 and ten events, three go out, the twist strikes, and the seven that
  // `splice` leaves in `events` follow.
  const calm = events.splice(0, twist.afterEvents ?? 0);

  async function send(events: BackendStreamEvent[]) {
    if (!response.headersSent) response.writeHead(200, { "content-type": `${NDJSON_CONTENT_TYPE}; charset=utf-8` });
    for (const event of events) {
      // With a pace of 400 ms, each event waits 10 ms.
      if (backend.paceMs > 0) await wait(backend.paceMs / PIECES_PER_PACE);
      if (!response.destroyed) await write(event);
    }
  }

  // `send` writes the header even for an empty list, and a refusal before the first event would
  // then lose its status.
  if (calm.length > 0) await send(calm);
  await interfere(exchange, charge);
  await send(events);
  const { dropped } = reader.result();
  response.end(
    lineOf({ type: "done", stop: "end", dropped, promptVersion: promptVersionOf(request.target), ...charge(answer) }),
  );
}
