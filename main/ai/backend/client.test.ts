/*
 * Runs the client against a development backend that each test starts for itself, and pins what
 * the caller is told when the wire misbehaves: the code, whether the call counts as billed, and
 * whether the transport was at fault. A test first queues a twist for the next request to a route,
 * then makes the call and compares the whole outcome. Where the timing or the cutting of the bytes
 * matters, a replaced fetch supplies the response and the backend is not asked.
 */
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import type { BackendStreamEvent } from "#core/assistant/stream.ts";
import { NO_USAGE } from "#core/base/values.ts";
import { TeachBrief } from "#core/teach/brief-skill.ts";
import { startDevBackend } from "#dev/backend/server.ts";
import type { Twist } from "#dev/backend/twists.ts";
import { BackendClient } from "./client.ts";

const BRIEF = "k12.teach.brief";
const CHAT = "assistant.chat";
/**
 * Never settles, so a reply held by it can end only through the client's own time limit or a
 * signal.
 */
const never = () => new Promise(() => {});

/**
 * Options are spread last and so win over the defaults. `call` and `chat` share the signal of
 * `stop`: aborting it ends both, and whatever is started with them later finds it already aborted.
 */
async function connected(options: Partial<Parameters<typeof BackendClient>[0]> = {}) {
  const backend = await startDevBackend();
  onTestFinished(async () => void (await backend.close()));
  const client = BackendClient({ baseUrl: backend.url, ...options });
  const token = backend.account.deviceToken;
  const stop = new AbortController();
  const events: BackendStreamEvent[] = [];
  const input = { loai: "lesson", cau: "Hàm số, toán 10" };
  const call = { token, skillId: BRIEF, jobId: "job-0001", input, output: TeachBrief, signal: stop.signal };
  const chat = {
    token,
    callId: "call-0001",
    input: { message: "Xin chào", screen: "home", context: [], history: [], commands: [] },
    signal: stop.signal,
    onEvent: (event: BackendStreamEvent) => void events.push(event),
  };
  return { backend, client, token, stop, events, call, chat };
}

/**
 * The given body is spread last, so a row can replace the message, as "nine digits" does. The code
 * must come from the body, since the status is 500 for each of them.
 */
const refusal = (body: object): Twist => ({ raw: { status: 500, body: JSON.stringify({ message: "Lỗi.", ...body }) } });

test("a skill call carries its headers, and is summed under its job", async () => {
  const { backend, client, token, call } = await connected();
  backend.ledger.perCall = 1500;
  expect(await client.callSkill(call)).toMatchObject({ ok: true, result: { lop: 10 }, amount: "1500.000000" });
  expect(await client.jobUsage(token, call.jobId)).toMatchObject({ data: { calls: 1, amount: "1500.000000" } });
  expect(await client.health()).toBe(true);
  expect(backend.received(BRIEF)[0]!.headers).toMatchObject({
    "x-lessora-contract-generation": "9",
    "x-lessora-job-id": "job-0001",
    "content-type": "application/json",
    authorization: `Bearer ${token}`,
  });
  // A health probe is sent without a token, and the header must then be absent, not empty.
  expect(backend.received("health")[0]!.headers).not.toHaveProperty("authorization");
});

test("a report gets a code to quote", async () => {
  const { client, token } = await connected();
  const sender = { appVersion: "1", platform: "Linux", machineId: "0".repeat(32), deviceName: "Máy", screen: null };
  const reply = await client.feedback(token, { kind: "idea", body: "Hay.", ...sender, storeSize: null });
  expect(reply).toEqual({ ok: true, data: { feedbackCode: "PH-0000-0001" } });
});

// Billing follows what may have happened at the model: a dropped connection or an unreadable
// success counts as billed, a refusal only when it reports usage. Details are kept only in their
// exact form. "0badc0de" has eight digits and becomes a reference, "0badc0de1" has nine and is
// dropped; a field path passes, a sentence does not; a wait of 0 is left out.
test.each<[string, Twist, object]>([
  ["a wait", { refuse: "RATE_LIMITED", retryAfter: 7 }, { code: "RATE_LIMITED", retryAfter: 7, billed: false }],
  ["a wait of 0", { refuse: "RATE_LIMITED", retryAfter: 0 }, { code: "RATE_LIMITED", billed: false }],
  [
    "a charged refusal",
    refusal({ code: "AI_REFUSED", usage: NO_USAGE }),
    { code: "AI_REFUSED", billed: true, usage: NO_USAGE, amount: null },
  ],
  [
    "a reference",
    { refuse: "INTERNAL_ERROR" },
    { code: "INTERNAL_ERROR", params: { reference: "0badc0de" }, billed: false },
  ],
  [
    "nine digits",
    refusal({ code: "INTERNAL_ERROR", message: "Mã tham chiếu 0badc0de1" }),
    { code: "INTERNAL_ERROR", billed: false },
  ],
  [
    "a field",
    refusal({ code: "INVALID_INPUT", fields: ["questions.3.dapAn"] }),
    { code: "INVALID_INPUT", params: { field: "questions.3.dapAn" }, billed: false },
  ],
  [
    "a sentence",
    refusal({ code: "INVALID_INPUT", fields: ["thiếu đáp án"] }),
    { code: "INVALID_INPUT", billed: false },
  ],
  ["a proxy's page", { raw: { status: 502, body: "<html>" } }, { code: "CONNECTION_FAILED", billed: false }],
  ["a success that is none", { raw: { body: "{}" } }, { code: "CONNECTION_FAILED", billed: true }],
  ["a broken connection", { drop: true }, { code: "CONNECTION_LOST", billed: true }],
  [
    "a result of another shape",
    { result: () => 1 },
    { code: "CONTRACT_MISMATCH", billed: true, usage: expect.anything(), amount: "0.000000" },
  ],
])("a skill call that meets %s", async (_, twist, failure) => {
  const { backend, client, call } = await connected();
  backend.next(BRIEF, twist);
  expect(await client.callSkill(call)).toEqual({ ok: false, ...failure });
});

test("time limits, cancellation, a backend that is gone, and no token", async () => {
  // The 20 ms bound the usage reads only. Skill calls keep their own, much longer limit, so the
  // held one below has to end by its signal.
  const { backend, client, token, stop, call, chat } = await connected({ requestTimeoutMs: 20 });
  const lost = { ok: false, code: "CONNECTION_LOST", billed: true };
  const failed = { ok: false, code: "CONNECTION_FAILED" };
  // The signal is checked before anything is sent, yet the result is billed: callSkill looks only
  // at whether its signal was aborted.
  expect(await client.callSkill({ ...call, signal: AbortSignal.abort() })).toEqual(lost);
  expect(await client.callSkill({ ...call, token: null })).toEqual({ ...failed, billed: false });
  expect(await client.usageMe(null)).toEqual(failed);
  // Has to stand before the twists below, whose requests do arrive; here it proves that none of
  // the three calls above was sent.
  expect(backend.received()).toEqual([]);

  backend.next("usage", { until: never });
  expect(await client.usageMe(token)).toEqual({ ok: false, code: "CONNECTION_LOST", transport: true });
  // abort() returns undefined, so `??` goes on to never(): the caller gives up once the request
  // has arrived, and no reply follows.
  backend.next(BRIEF, { until: () => stop.abort() ?? never() });
  expect(await client.callSkill({ ...call, output: z.unknown() })).toEqual(lost);

  const nobody = await connected();
  await nobody.backend.close();
  // No connection could be made, so nothing can have reached the model and the call is not billed,
  // unlike the lost ones above.
  expect(await nobody.client.callSkill(nobody.call)).toEqual({ ...failed, billed: false });
  expect(await nobody.client.streamChat(nobody.chat)).toEqual({ kind: "refused", code: failed.code, transport: true });
  // `stop` was aborted by the held skill call, which is why this chat ends as aborted.
  expect(await client.streamChat(chat)).toEqual({ kind: "aborted" });
});

test("closing ends the reads that wait, and all later ones", async () => {
  const { backend, client, token } = await connected();
  const { arrived } = backend.hold("usage");
  const waiting = client.usageMe(token);
  // Closing before the request has arrived could stop it unsent, and the test would no longer
  // cover a read that is waiting.
  await arrived;
  client.close();
  const failed = { ok: false, code: "CONNECTION_FAILED", transport: true };
  expect([await waiting, await client.usageMe(token), await client.health()]).toEqual([failed, failed, false]);
});

describe("a streamed answer", () => {
  const DELTA = JSON.stringify({ type: "delta", text: "Chào" });
  const ERROR = JSON.stringify({ type: "error", code: "AI_REFUSED", message: "Không." });
  const lines = (body: string): Twist => ({ raw: { contentType: "application/x-ndjson", body } });

  // The last column is the type of the last event handed to the listener, undefined when there was
  // none. An error event ends a stream as properly as "done" does, and what follows it is ignored.
  // A broken line stops the reading at once, so the error behind it is not delivered. Plain JSON
  // yields no event, although its body would be a valid line.
  test.each<[string, Twist, object, string?]>([
    ["is whole", {}, { kind: "finished", last: "done" }, "done"],
    ["fails midway", { afterEvents: 1, refuse: "AI_UPSTREAM_ERROR" }, { kind: "finished", last: "error" }, "error"],
    [
      "is refused",
      { refuse: "IN_FLIGHT_LIMIT", retryAfter: 3 },
      { kind: "refused", code: "IN_FLIGHT_LIMIT", retryAfter: 3 },
    ],
    [
      "has blank lines and no last line feed",
      lines(`${DELTA}\r\n\r\n${ERROR}`),
      { kind: "finished", last: "error" },
      "error",
    ],
    ["goes on after its end", lines(`${ERROR}\n${DELTA}\n`), { kind: "finished", last: "error" }, "error"],
    ["has a broken line", lines(`${DELTA}\n{\n${ERROR}\n`), { kind: "lost" }, "delta"],
    ["has no end", lines(`${DELTA}\n`), { kind: "lost", transport: true }, "delta"],
    ["is plain JSON", { raw: { body: ERROR } }, { kind: "lost" }],
    ["never begins", { drop: true }, { kind: "lost", transport: true }],
  ])("that %s", async (_, twist, outcome, last) => {
    const { backend, client, chat, events } = await connected();
    backend.next(CHAT, twist);
    expect(await client.streamChat(chat)).toEqual(outcome);
    expect(events.at(-1)?.type).toBe(last);
  });

  test("that the caller stops is charged all the same", async () => {
    const { backend, client, chat, stop } = await connected();
    backend.next(CHAT, { afterEvents: 1, until: never });
    expect(await client.streamChat({ ...chat, onEvent: () => stop.abort() })).toEqual({ kind: "aborted" });
    // The chat's callId travels as its job id, so the charge is found under it. It is polled
    // because the backend may book it after the client has returned.
    await expect.poll(() => backend.ledger.jobUsage(chat.callId).calls).toBe(1);
  });

  // With a gap of 59 s, bytes at 59, 118 and 177 s each come within the idle limit of 60 s, so the
  // total limit ends the stream at 200 s. With 61 s the idle limit strikes at 60 s, before the
  // first byte.
  test.each([
    ["one byte every 59 s", 59_000, 200_000],
    ["nothing for a minute", 61_000, 60_000],
  ])("that sends %s is lost", async (_, gapMs, endMs) => {
    const pull = async (body: ReadableStreamDefaultController) => {
      await new Promise((resolve) => setTimeout(resolve, gapMs));
      // Byte 32 is a space: it shows that the connection lives but never completes a line.
      body.enqueue(new Uint8Array([32]));
    };
    const fetchImpl = async () =>
      new Response(new ReadableStream({ pull }), { headers: { "content-type": "application/x-ndjson" } });
    const { client, chat } = await connected({ fetchImpl });
    // Faked only now, so that the backend has started in real time. Date is faked too, which makes
    // the measured times exact.
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const start = Date.now();
    // The time is taken when the stream ends; after the advance below it would read 300 s in both
    // rows.
    const ended = client.streamChat(chat).then((outcome) => [outcome, Date.now() - start]);
    await vi.advanceTimersByTimeAsync(300_000);
    expect(await ended).toEqual([{ kind: "lost", transport: true }, endMs]);
  });

  test("that is cut inside a character is read whole", async () => {
    // One chunk for each byte: "à" takes two bytes in UTF-8, so decoding every chunk by itself
    // would garble "Chào".
    const bytes = Array.from(Buffer.from(`${DELTA}\n${ERROR}`), (byte) => Uint8Array.of(byte));
    const pull = (body: ReadableStreamDefaultController) => (bytes.length ? body.enqueue(bytes.shift()) : body.close());
    const fetchImpl = async () =>
      new Response(new ReadableStream({ pull }), { headers: { "content-type": "application/x-ndjson" } });
    const { client, chat, events } = await connected({ fetchImpl });
    await client.streamChat(chat);
    expect(events).toEqual([JSON.parse(DELTA), JSON.parse(ERROR)]);
  });
});
