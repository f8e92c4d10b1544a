import { randomUUID } from "node:crypto";
import { expect, test, vi } from "vitest";
import { setArtifactLastJob } from "#data/artifact/records.ts";
import { insertArtifact } from "#data/artifact/versions.ts";
import { insertConversation } from "#data/assistant/conversations.ts";
import { appendMessage } from "#data/assistant/messages.ts";
import { insertResearchReport, removeResearchReport } from "#data/assistant/research-reports.ts";
import { examModel } from "#data/testing/models.ts";
import { auditActor } from "../../host/app-core.ts";
import { CHAT, testAssistant } from "../../testing/assistant.ts";
import type { ChatSide } from "./service.ts";

const CARD = { kind: "card", card: { command: "open_screen", label: "Mở", target: "home" } };
const PROPOSAL = { kind: "deck_edit", deXuat: randomUUID(), phamVi: "bo", viTri: [], trangThai: "cho" };

test("blocks that cannot be read are passed over, by the view and by the place of a card that is run", async () => {
  const { db, call, clock, projectId, answerIn } = await testAssistant();
  const conversationId = insertConversation(db, { projectId }, clock.now).id;
  const blocks = [{ kind: "gone" }, CARD, PROPOSAL];
  const messageId = appendMessage(db, { conversationId, role: "assistant", blocks }, clock.now).id;
  await expect(call("markCardRun", { messageId, block: 1 })).rejects.toThrow("INVALID_INPUT");
  await call("markCardRun", { messageId, block: 0 });
  clock.now = new Date(2027, 0);
  const { at } = await call("markCardRun", { messageId, block: 0 });
  expect(await answerIn({ conversationId })).toMatchObject({
    blocks: [CARD, { trangThai: "het_han" }],
    ran: [{ block: 0, at }],
  });
});

test("an answer tells of the report that it was saved as, while there is one", async () => {
  const { db, projectId, clock, answerIn, ask } = await testAssistant();
  const { id: sourceMessageId, conversationId } = await ask();
  const report = { tieuDe: "Mục", muc: [{ tieuDe: "Mục", doan: [] }], nguon: [] };
  const { id } = insertResearchReport(db, { projectId, title: "Mục", report, sourceMessageId }, clock.now);
  expect((await answerIn({ conversationId })).report).toEqual({ id: projectId, researchId: id });
  removeResearchReport(db, id);
  expect(await answerIn({ conversationId })).not.toHaveProperty("report");
});

test("a deck edit that streams into a conversation keeps it busy, and stops when it is deleted", async () => {
  const side = { liveCallId: () => "edit-call", stop: vi.fn(() => true), prune: vi.fn() };
  const { db, call, send, clock, projectId } = await testAssistant({ side: () => side as unknown as ChatSide });
  const { id } = insertConversation(db, { projectId }, clock.now);
  await expect(send({ conversationId: id })).rejects.toThrow("CONVERSATION_BUSY");
  expect(await call("deleteConversation", { id })).toEqual({ deleted: true });
  expect([side.stop.mock.calls, side.prune.mock.calls]).toEqual([[["edit-call"]], [[]]]);
});

test.each(["deleteConversations", "deleteAllConversations"] as const)("%s ends a live answer quietly", async (name) => {
  const { call, send, backend, envelopes, logged, projectId } = await testAssistant();
  const { arrived } = backend.hold(CHAT);
  await send();
  await arrived;
  expect(await call(name, name === "deleteConversations" ? { projectId } : {})).toEqual({ deleted: 1 });
  await vi.waitUntil(() => envelopes.length > 0, 20_000);
  expect([envelopes.map(({ event }) => event), logged]).toEqual([[{ type: "stopped" }], []]);
});

test("a job is noted in the given conversation only when that is of its project or of the home screen", async () => {
  const { core, db, call, clock, projectId, answerIn, ask } = await testAssistant();
  const exam = { projectId, kind: "exam" as const, title: "Đề", model: examModel(), standards: [] };
  const artifactId = insertArtifact(db, exam, auditActor(core, "k12")).artifact.id;
  setArtifactLastJob(
    db,
    artifactId,
    { jobId: "the-last-job", regenerate: false, issue: null, amount: null },
    clock.now,
  );
  const work = {
    loai: "exam",
    projectId,
    artifactId,
    jobId: "the-last-job",
  } as const;
  const note = (conversationId: number | null, jobId: string = work.jobId) =>
    call("noteJobInChat", { ...work, jobId, conversationId, text: "Soạn đề" });
  const home = (await ask({ projectId: null })).conversationId;
  expect(await answerIn(await note(home))).toMatchObject({
    conversationId: home,
    seq: 4,
    blocks: [{ kind: "work", ...work }],
  });
  expect(await answerIn(await note(999))).toMatchObject({ seq: 2 });
  await expect(note(home, "an-earlier-job")).rejects.toThrow("ARTIFACT_NOT_FOUND");
});
