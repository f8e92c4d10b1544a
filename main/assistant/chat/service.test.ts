import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import type { AssistantBlock } from "#core/assistant/blocks.ts";
import { appendStreamEvent } from "#core/assistant/merge.ts";
import { AssistantMode } from "#core/assistant/mode.ts";
import { NO_USAGE } from "#core/base/values.ts";
import { insertConversation } from "#data/assistant/conversations.ts";
import { appendMessage } from "#data/assistant/messages.ts";
import { CHAT, testAssistant, writes } from "../../testing/assistant.ts";

const card = (prefill: object) =>
  `::card ${JSON.stringify({ command: "prefill_setup", label: "Soạn đề", kind: "exam", prefill })}`;

test.each(AssistantMode.options)(
  "an answer of the kind %s arrives whole, and is stored as it was shown",
  async (kieu) => {
    const { ask } = await testAssistant();
    const { events, blocks, errorCode } = await ask({ kieu, text: "Hàm số bậc hai, toán 10" });
    const shown = events.reduce<AssistantBlock[]>(
      (merged, event) => (event.type === "delta" || event.type === "block" ? appendStreamEvent(merged, event) : merged),
      [],
    );
    expect([errorCode, events.at(-1)]).toMatchObject([null, { type: "done", dropped: 0 }]);
    expect(blocks).toEqual(shown);
  },
);

test("of two quick sends one is answered, and the next question carries the turns before it", async () => {
  const { ask, send, answerIn, backend, requests } = await testAssistant();
  backend.always(CHAT, writes("Vâng."));
  const { conversationId } = await ask({ text: "Một" });
  const sent = await Promise.allSettled([send({ conversationId }), send({ conversationId })]);
  expect(sent).toMatchObject([{ status: "fulfilled" }, { reason: { message: "CONVERSATION_BUSY" } }]);
  expect(await answerIn({ conversationId })).toMatchObject({ seq: 4 });
  expect(requests()[1]?.history.map(({ text }) => text)).toEqual(["Một", "Vâng."]);
});

test("a refused question stores nothing", async () => {
  const { ask, send, call, db, projectId, signOutState } = await testAssistant();
  const { conversationId } = await ask({ projectId: null });
  await expect(send({ conversationId })).rejects.toThrow("CONVERSATION_NOT_FOUND");
  db.exec("UPDATE project SET ai_off = 1");
  await expect(send()).rejects.toThrow("PROJECT_AI_OFF");
  signOutState.running = true;
  await expect(send()).rejects.toThrow("SIGN_OUT_RUNNING");
  expect((await call("listConversations", { projectId })).rows).toEqual([]);
});

test("a card is held against the curriculum, and what is left out is counted in a notice", async () => {
  const { ask, backend, logged } = await testAssistant();
  const [known, unknown] = [card({ mon: "toan", lop: 10, chuong: [1] }), card({ mon: "vatly", lop: 1 })];
  backend.next(CHAT, writes("Trước", unknown, "Sau", "::la", "::step x", known));
  const { blocks, events } = await ask({ commands: ["prefill_setup"] });
  expect(blocks).toMatchObject([{ text: "Trước\nSau" }, { card: { chapters: [expect.any(String)] } }, { count: 3 }]);
  expect(events.at(-1)).toMatchObject({ type: "done", dropped: 3 });
  expect(logged.map(({ code }) => code)).toEqual(["DROPPED_2", "REFUSED_1"]);
});

test("an answer that comes in one huge piece is still there after a reload", async () => {
  const { ask, backend } = await testAssistant();
  const done = { type: "done", stop: "end", dropped: 0, usage: NO_USAGE, amount: null, promptVersion: "0".repeat(64) };
  const events = [{ type: "delta", text: "chữ ".repeat(5000 * 82) }, done];
  const body = events.map((event) => JSON.stringify(event)).join("\n");
  backend.next(CHAT, { raw: { contentType: "application/x-ndjson", body } });
  const { blocks, text } = await ask();
  expect([blocks.length, blocks.at(-1), text.length]).toMatchObject([81, { kind: "notice", count: 2 }, 100_000]);
});

test.each([
  [{ refuse: "RATE_LIMITED" }, {}, 60, null],
  [{ refuse: "AI_OVERLOADED", retryAfter: 900 }, { refuse: "IN_FLIGHT_LIMIT" }, 600, "IN_FLIGHT_LIMIT"],
] as const)("after %j it waits and asks once more", async (first, second, seconds, errorCode) => {
  const { ask, backend, requests } = await testAssistant();
  backend.next(CHAT, first, second);
  const answer = await ask();
  expect(answer.events.filter(({ type }) => type === "waiting")).toMatchObject([{ code: first.refuse, seconds }]);
  expect([answer.errorCode, requests().length]).toEqual([errorCode, 2]);
});

test("nothing is sent again when the project's AI was turned off during the wait", async () => {
  const app = await testAssistant({ sleep: async () => app.db.exec("UPDATE project SET ai_off = 1") });
  app.backend.next(CHAT, { refuse: "RATE_LIMITED" });
  expect([(await app.ask()).errorCode, app.requests().length]).toEqual(["PROJECT_AI_OFF", 1]);
});

test.each([
  [{ drop: true }, "CONNECTION_LOST", true],
  [{ refuse: "AI_UPSTREAM_ERROR" }, "AI_UPSTREAM_ERROR", false],
] as const)(
  "an answer that breaks off by %j keeps its beginning, without half a marker",
  async (twist, code, billed) => {
    const { ask, backend } = await testAssistant();
    backend.next(CHAT, { ...writes("Theo điều 5 [b:0123abcd-0123-0123"), afterEvents: 1, ...twist });
    const { text, errorCode, events } = await ask();
    expect([text, errorCode, events.at(-1)]).toEqual(["Theo điều 5", code, { type: "error", code, billed }]);
  },
);

test("after an exception the answer ends as lost, and the conversation goes on", async () => {
  const { ask, client, logged } = await testAssistant();
  vi.spyOn(client, "streamChat").mockRejectedValueOnce(new Error("fault"));
  const { conversationId, errorCode, events } = await ask();
  expect([errorCode, events, logged]).toMatchObject(["CONNECTION_LOST", [{ type: "error" }], [{ step: "run" }]]);
  expect(await ask({ conversationId })).toMatchObject({ errorCode: null });
});

test("a stopped answer keeps what had arrived, and gets its cost when the backend has booked it", async () => {
  const { send, call, answerIn, backend, envelopes, chat } = await testAssistant();
  Object.assign(backend.ledger, { perCall: 700, booksLate: true });
  backend.hold(CHAT, { ...writes("x".repeat(100)), afterEvents: 1 });
  const sent = await send();
  await vi.waitUntil(() => envelopes.length > 0, 20_000);
  expect(await call("stopMessage", { callId: sent.callId })).toEqual({ stopped: true });
  const { events, ...stored } = await answerIn(sent);
  expect([stored, events.at(-1)]).toMatchObject([
    { stopped: true, text: "x".repeat(24), amount: null },
    { type: "stopped" },
  ]);
  await vi.waitFor(async () => {
    backend.ledger.bookAll();
    await chat.backfillAmounts();
    expect(await answerIn(sent)).toMatchObject({ amount: "700.000000" });
  }, 20_000);
});

test("the next start marks an answer that an exit cut off, and asks for no cost without an account", async () => {
  const { db, core, chat, client, answerIn, projectId } = await testAssistant();
  const conversationId = insertConversation(db, { projectId }, core.clock()).id;
  appendMessage(db, { conversationId, role: "assistant", callId: "cut-off-call" }, core.clock());
  expect([chat.markInterrupted(), chat.markInterrupted()]).toEqual([1, 0]);
  expect(await answerIn({ conversationId })).toMatchObject({ errorCode: "CONNECTION_LOST" });
  const jobUsage = vi.spyOn(client, "jobUsage");
  vi.spyOn(core.secrets, "read").mockReturnValue(null);
  await chat.backfillAmounts();
  expect(jobUsage).not.toHaveBeenCalled();
});

test("old conversations are deleted only by a retention that is known", async () => {
  const { ask, chat, clock, core } = await testAssistant();
  await ask();
  clock.now = new Date(clock.now.getTime() + 100 * 86_400_000);
  core.saveMachineSettings({});
  writeFileSync(core.paths.machineSettingsFile, "{damaged");
  expect(chat.cleanupRetention()).toEqual({ messages: 0, conversations: 0 });
  core.saveMachineSettings({ chatRetentionDays: 30 });
  expect(chat.cleanupRetention()).toEqual({ messages: 2, conversations: 1 });
});
