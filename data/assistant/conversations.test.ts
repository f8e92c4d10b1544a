/*
 * Runs the stores of conversations and messages together against a test database, because they
 * share state: appending a message also sets the title, route and update time of its conversation.
 * Each test starts from one project with one empty conversation at minute 0, writes at chosen
 * minutes and reads the result back through the query functions. The fixed minutes make the order
 * of lists and the cut-off of a purge exact.
 */
import { expect, test } from "vitest";
import { insertProject, updateProjectArchived } from "../projects/records.ts";
import { testStore } from "../testing/store.ts";
import {
  countConversations,
  findConversation,
  findLatestConversation,
  insertConversation,
  purgeChatBefore,
  queryConversations,
  queryRecentConversations,
  removeAllConversations,
  removeConversation,
  removeProjectConversations,
} from "./conversations.ts";
import {
  appendMessage,
  findMessage,
  findMessageByCallId,
  listMessages,
  listMessagesAwaitingCost,
  updateMessage,
} from "./messages.ts";

/** The n-th minute of the test. */
const minute = (n: number) => new Date(Date.UTC(2026, 0, 5, 7, n));
const actor = { at: minute(0), profiles: ["GVPT" as const] };

function storeWithConversation() {
  const db = testStore();
  const project = insertProject(db, { level: "k12", name: "Lớp 10A" }, actor);
  const { id: conversationId } = insertConversation(db, { projectId: project.id }, minute(0));
  return { db, project, conversationId };
}

test("the teacher's first words name a conversation, and their screen is remembered", () => {
  const { db, conversationId } = storeWithConversation();
  // Appends one message and reads its conversation back. Nothing is deleted in this test, so the
  // newest `seq` has to equal the message count.
  const say = (role: "user" | "assistant" | "command", text: string, route?: string) => {
    const { seq } = appendMessage(db, { conversationId, role, text, route }, minute(1));
    const { title, route: last, messageCount } = findConversation(db, conversationId)!;
    expect(messageCount).toBe(seq);
    return [title, last];
  };
  // The bad route does not throw: for an assistant's message it is replaced by null before the
  // fields are parsed.
  expect(say("assistant", "Chào cô", "not a route")).toEqual(["", null]);
  // White space trims to an empty title, so the next message can still name the conversation.
  expect(say("user", "  \n")).toEqual(["", null]);
  // The line break becomes one space, so the words before the emojis take 8 code points and 72
  // emojis fill the title up to 80.
  expect(say("user", `Soạn đề\r\n${"😀".repeat(100)}`, "#/projects/1")).toEqual([
    `Soạn đề ${"😀".repeat(72)}`,
    "#/projects/1",
  ]);
  // A title that is set stays, and a message without a route keeps the last one.
  expect(say("command", "Xuất đề")).toEqual([`Soạn đề ${"😀".repeat(72)}`, "#/projects/1"]);
});

test("an answer is appended empty and filled while it arrives", () => {
  const { db, conversationId } = storeWithConversation();
  const sentBlocks = ["0a1b2c3d-0000-0000-0000-00000000000f:p1:b1"];
  const input = { conversationId, role: "assistant" as const, callId: "call-0001", kieu: "giai_bai" as const };
  const answer = appendMessage(db, { ...input, sentBlocks }, minute(1));
  const empty = { text: "", blocks: [], actions: [], context: [], usage: null, amount: null, stopped: false };
  expect(answer).toMatchObject({ ...input, ...empty, seq: 1, errorCode: null, sentBlocks });
  // It waits for its cost because it has a call id and no amount.
  expect(listMessagesAwaitingCost(db, 5)).toEqual([answer]);

  const patch = {
    text: "Đáp án: 2",
    blocks: [{ kind: "text" }],
    usage: { inputTokens: 5, outputTokens: 0, cacheWriteTokens: 0, cacheReadTokens: 0 },
    amount: "1.000000",
    stopped: true,
    errorCode: "CONNECTION_LOST",
    sentBlocks: null,
  };
  // The null in `sentBlocks` is written, whereas a field missing from a patch leaves its column
  // alone.
  expect(updateMessage(db, answer.id, patch)).toEqual({ ...answer, ...patch });
  expect(updateMessage(db, answer.id, { usage: null }).usage).toBeNull();
  expect(updateMessage(db, answer.id, {})).toEqual({ ...answer, ...patch, usage: null });
  // The amount alone takes the answer off this list; that its usage is null again does not matter.
  expect(listMessagesAwaitingCost(db, 5)).toEqual([]);

  // A second message with the same call id is allowed, and the lookup returns the one with the
  // higher id.
  const again = appendMessage(db, input, minute(2));
  expect(findMessageByCallId(db, "call-0001")).toEqual(again);
  // Written by SQL, since `appendMessage` would refuse the word. On reading, an unknown one
  // becomes null instead of failing the whole list.
  db.prepare("UPDATE conversation_message SET kieu = 'later' WHERE id = ?").run(again.id);
  expect(listMessages(db, conversationId).map(({ kieu }) => kieu)).toEqual(["giai_bai", null]);
});

test("every bad field of a message is named", () => {
  const { db, conversationId } = storeWithConversation();
  const append = (fields: object) => () => appendMessage(db, { conversationId, role: "user", ...fields }, minute(1));
  // Exactly the maximum of 100,000 code points, though 200,000 UTF-16 units; the `a` added below
  // makes it one too many.
  const long = "😀".repeat(100_000);
  const bad = { text: `${long}a`, blocks: {}, actions: "", sentBlocks: ["p1"] };
  // The route is not named here, because with the role `x` it is dropped before parsing. The next
  // case keeps the role `user`, so there it is.
  expect(append({ ...bad, role: "x", context: 1, callId: "1", kieu: "", route: "#/home" })).toThrow(
    "input: role, text, blocks, actions, context, callId, sentBlocks, kieu",
  );
  expect(append({ route: "#/home" })).toThrow("input: route");
  expect(append({ conversationId: 99 })).toThrow("input: conversationId");
  const { id, text } = append({ text: long })();
  expect(text).toBe(long);
  expect(() => updateMessage(db, id, { ...bad, usage: 1, amount: "1", stopped: 1, errorCode: "a" } as never)).toThrow(
    "input: text, blocks, actions, usage, amount, stopped, errorCode, sentBlocks",
  );
  // An empty patch is valid and updates nothing, so it is the read afterwards that finds no
  // message.
  expect(() => updateMessage(db, 99, {})).toThrow("input: id");
  expect(() => insertConversation(db, { projectId: null, title: "a".repeat(201) }, minute(1))).toThrow("input: title");
  expect(() => insertConversation(db, { projectId: "none" }, minute(1))).toThrow("project none not found");
});

test("conversations are found by title or message, without accents, last written to first", () => {
  const { db, project, conversationId } = storeWithConversation();
  // An empty text adds no message, which leaves the conversation empty.
  const add = (projectId: string | null, title: string, text: string, at: Date) => {
    const { id } = insertConversation(db, { projectId, title }, at);
    if (text) appendMessage(db, { conversationId: id, role: "assistant", text }, at);
    return id;
  };
  const inMessage = add(project.id, "Một", "Hóa học hữu cơ", minute(1));
  const inTitle = add(project.id, "Ôn HOÁ HỌC", "", minute(2));
  const home = add(null, "Hóa học", "Xin chào", minute(3));
  const archived = insertProject(db, { level: "k12", name: "Cũ" }, actor);
  add(archived.id, "Cũ", "Hóa học", minute(4));
  updateProjectArchived(db, archived.id, true, actor);

  const query = (fields: object) => queryConversations(db, { projectId: project.id, ...fields }).map(({ id }) => id);
  expect(query({})).toEqual([inTitle, inMessage, conversationId]);
  expect(query({ query: " hoa hoc " })).toEqual([inTitle, inMessage]);
  // With a query the limit counts matches, not rows read: SQL returns all rows and the loop stops
  // at the first hit.
  expect(query({ query: "hoa hoc", limit: 1 })).toEqual([inTitle]);
  expect(query({ projectId: null, query: "chao" })).toEqual([home]);
  expect(() => query({ limit: 0 })).toThrow("input: limit");
  expect(findLatestConversation(db, project.id)?.id).toBe(inTitle);
  // The archived project's conversation is the newest but is left out, as are the two without
  // messages.
  expect(queryRecentConversations(db, 10).map(({ id }) => id)).toEqual([home, inMessage]);

  expect([removeConversation(db, home), removeConversation(db, home)]).toEqual([true, false]);
  // The home conversation is already gone, hence 0. What remains for the next line is the one of
  // the archived project.
  expect([removeProjectConversations(db, null), removeProjectConversations(db, project.id)]).toEqual([0, 3]);
  expect([countConversations(db), removeAllConversations(db), countConversations(db)]).toEqual([1, 1, 0]);
});

test("a purge takes old messages, and old conversations only once they are empty", () => {
  const { db, conversationId } = storeWithConversation();
  const old = appendMessage(db, { conversationId, role: "user", text: "Cũ" }, minute(1));
  // Moves the conversation's update time to minute 9, so it outlives the purge that takes its
  // first message.
  appendMessage(db, { conversationId, role: "user", text: "Mới" }, minute(9));
  const emptied = insertConversation(db, { projectId: null }, minute(1)).id;
  appendMessage(db, { conversationId: emptied, role: "user", text: "Cũ" }, minute(2));
  // Has no messages either, but is newer than the cut-off at minute 5 and therefore stays.
  const empty = insertConversation(db, { projectId: null }, minute(9)).id;

  expect(purgeChatBefore(db, minute(5))).toEqual({ messages: 2, conversations: 1 });
  expect([findMessage(db, old.id), findConversation(db, emptied)]).toEqual([null, null]);
  expect(findConversation(db, conversationId)).toMatchObject({ messageCount: 1, updatedAt: minute(9).toISOString() });
  expect(findConversation(db, empty)).not.toBeNull();
});
