import { afterEach, expect, test, vi } from "vitest";
import type { AssistantStreamEnvelope } from "#core/assistant/stream.ts";
import { installFakeBridge } from "../testing/fake-bridge.ts";
import { type Bridge, callCommand, subscribeChanged, subscribeStream } from "./bridge.ts";

const page = globalThis as { lessora?: Partial<Bridge> };
afterEach(() => {
  delete page.lessora;
});

const mismatch = { ok: false, code: "IPC_MISMATCH" };
const stale = { ok: false, code: "VERSION_STALE", params: { count: 2 }, retryAfter: 3 };

test.each([
  ["a refusal", stale, stale],
  ["a refusal with a member too many", { ...stale, message: "x" }, mismatch],
  ["an unknown code", { ok: false, code: "NO_SUCH_CODE" }, mismatch],
  ["an empty record", { ok: true, data: {} }, { ok: true, data: {} }],
  ["members besides the data", { ok: true, data: {}, more: 1 }, { ok: true, data: {} }],
  ["no data", { ok: true }, mismatch],
  ["data of another command", { ok: true, data: { echo: "x" } }, mismatch],
  ["null", null, mismatch],
  ["text", "ok", mismatch],
  ["a flag that is no flag", { ok: "true", data: {} }, mismatch],
])("an answer is checked: %s", async (_, answer, reply) => {
  page.lessora = { invoke: async () => answer };
  expect(await callCommand("showAppMenu", { x: 1, y: 2 })).toEqual(reply);
});

test("a command that reaches nobody is a failed bridge", async () => {
  const failed = { ok: false, code: "BRIDGE_FAILED" };
  expect(subscribeChanged(() => {})()).toBeUndefined();
  expect(await callCommand("getSettings", {})).toEqual(failed);
  page.lessora = { invoke: () => Promise.reject(new Error("no handler")) };
  expect(await callCommand("getSettings", {})).toEqual(failed);
});

test("all listeners to changes share one subscription of the bridge, which ends with the last of them", () => {
  const bridge = installFakeBridge();
  const heard: string[] = [];
  const hear = (topic: string) => heard.push(topic);
  const ends = [
    subscribeChanged(hear),
    subscribeChanged(hear),
    subscribeChanged((topic) => heard.push(`last ${topic}`)),
  ];
  expect(bridge.listening().changed).toBe(1);
  bridge.emit("projects");
  bridge.emit("project" as "projects");
  expect(heard).toEqual(["projects", "projects", "last projects"]);

  for (const end of ends) end();
  expect(bridge.listening().changed).toBe(0);
  subscribeChanged(hear);
  expect(bridge.listening().changed).toBe(1);
});

test("a stream message that breaks the contract is dropped", () => {
  const bridge = installFakeBridge();
  const listener = vi.fn();
  const end = subscribeStream(listener);
  const envelope: AssistantStreamEnvelope = {
    callId: "call-0001",
    conversationId: 1,
    event: { type: "delta", text: "Chào" },
  };
  bridge.stream({ ...envelope, conversationId: -1 });
  bridge.stream({ ...envelope, more: 1 } as AssistantStreamEnvelope);
  bridge.stream(envelope);
  expect(listener.mock.calls).toEqual([[envelope]]);
  end();
  expect(bridge.listening().stream).toBe(0);
});
