import { expect, test, vi } from "vitest";
import { DisplayReportContent } from "#core/app/display-report.ts";
import { FeedbackReport } from "#core/app/feedback.ts";
import { reportJsonBytes } from "#core/base/byte-size.ts";
import { insertConversation } from "#data/assistant/conversations.ts";
import { appendMessage } from "#data/assistant/messages.ts";
import { testCore } from "../testing/core.ts";
import { testEncryption } from "../testing/inputs.ts";
import { buildDisplayReport } from "./display-report.ts";
import { displayReportCommands } from "./display-report-commands.ts";

/**
 * The table rows override parts of this answer. The blocks are typed as unknown so that a row can
 * hold blocks of any shape.
 */
const answer = { text: "", blocks: [] as unknown[], kieu: null, createdAt: "2026-03-01T02:03:04.005Z" };
const prose = (length: number, letter = "a") => ({ kind: "text", text: letter.repeat(length) });
/**
 * The mark at the end of a text that was shortened. A block reduced to this mark alone has lost
 * its whole text.
 */
const CUT = " [đã cắt]";

// The rows follow the order of sacrifice: pictures, the text beside the blocks, the longest block,
// and at last all blocks. Each step stops as soon as the report fits into 56,000 bytes. Text of
// 50,000 beside a block of 20,000 is too much, but the block alone fits and stays whole. With two
// blocks of 60,000, emptying the first is not enough, so the second is cut as well, to just under
// the limit.
test.each<[string, Partial<typeof answer>, object]>([
  ["what fits stays", { text: "Chào cô", blocks: [prose(9)] }, { text: "Chào cô", blocks: [prose(9)], trimmed: false }],
  [
    "blocks beyond the 200th are left out",
    { text: "x", blocks: Array(250).fill(prose(9)) },
    { text: "x", blocks: Array(200).fill(prose(9)), trimmed: true },
  ],
  [
    "paths, halves of characters and NUL are replaced",
    { text: "mở C:\\Users\\Cô Lan\\de.docx", blocks: [{ o: [["\0 \ud83d", "$f:\\alpha\\beta$"]] }] },
    { text: "mở <đường dẫn>", blocks: [{ o: [["\uFFFD \uFFFD", "$f:\\alpha\\beta$"]] }], trimmed: false },
  ],
  [
    "pictures go first",
    { text: "x", blocks: [{ kind: "hinh", hinh: { svg: "a".repeat(80_000), alt: "hình" } }] },
    { text: "x", blocks: [{ kind: "hinh", hinh: { svg: "", alt: "hình" } }], trimmed: true },
  ],
  [
    "then the text beside the blocks",
    { text: "x".repeat(50_000), blocks: [prose(20_000)] },
    { text: "", blocks: [prose(20_000)], trimmed: true },
  ],
  [
    "then the longest block, of two alike the first",
    { blocks: [prose(9), prose(60_000, "b"), prose(60_000, "c")] },
    { blocks: [prose(9), { text: CUT }, { text: expect.stringMatching(/^c{55000,56000} \[đã cắt\]$/) }] },
  ],
  [
    "what only the cut turns into a path is masked too",
    { text: `C:/${"a/".repeat(50_000)}{` },
    { text: `<đường dẫn>${CUT}`, trimmed: true },
  ],
  ["blocks without a text to cut go all", { text: "x", blocks: [Array(9000).fill(12345)] }, { text: "", blocks: [] }],
])("the report of an answer: %s", (_, message, expected) => {
  // Only the fields a row names are compared, which is why some rows leave out `trimmed` or
  // `text`.
  const content = buildDisplayReport({ ...answer, ...message }, { aiSource: "server", surface: "panel" });
  expect(DisplayReportContent.parse(content)).toMatchObject(expected);
});

test("a text alone keeps as much as fits", () => {
  const content = buildDisplayReport({ ...answer, text: "😀".repeat(50_000) }, { aiSource: "codex", surface: "page" });
  expect(content.text).toMatch(/^😀+ \[đã cắt\]$/u);
  // An emoji takes four bytes in UTF-8. If four or more bytes were free, another one would have
  // fitted, so the unused rest is 0 to 3.
  expect(56_000 - reportJsonBytes(content)).toBeOneOf([0, 1, 2, 3]);
});

type Client = Parameters<typeof displayReportCommands>[0]["client"];

/**
 * Stores a question and its answer in one conversation. The answer holds a path, so that masking
 * shows in the commands' results; the question's id serves for the refusal.
 */
function coreWithAnswer(inputs: Parameters<typeof testCore>[0] = {}) {
  const core = testCore(inputs);
  const { id: conversationId } = insertConversation(core.store.db(), { projectId: null }, core.clock());
  const say = (role: "user" | "assistant", text: string) =>
    appendMessage(core.store.db(), { conversationId, role, text }, core.clock()).id;
  return { core, questionId: say("user", "Tính"), messageId: say("assistant", "ở /home/lan/x") };
}

test("the teacher sees what will be sent, then sends it with a note", async () => {
  // The blank device name makes the command fall back to "Lessora", which the expected reports
  // below contain.
  const { core, questionId, messageId } = coreWithAnswer({ deviceName: " ", platform: "darwin" });
  const sent: unknown[] = [];
  const feedback: Client["feedback"] = async (...report) => {
    sent.push(report);
    return { ok: true, data: { feedbackCode: "PH-2026-0001" } };
  };
  const commands = displayReportCommands({ core, client: { feedback } });
  const shown = await commands.previewDisplayReport({ messageId, surface: "page" });
  expect(shown).toMatchObject({ ok: true, data: { content: { text: "ở <đường dẫn>", surface: "page" } } });
  // Looking at the report must not send anything.
  expect(sent).toEqual([]);

  const report = { messageId, surface: "page" };
  const receipt = { ok: true, data: { feedbackCode: "PH-2026-0001" } };
  expect(await commands.sendDisplayReport({ ...report, note: "   " })).toEqual(receipt);
  // Written between the two sends, so the first goes out without a token and the second with one.
  core.secrets.write("deviceToken", "mã");
  // Normalised, each of these letters becomes two characters.
  expect(await commands.sendDisplayReport({ ...report, note: "\u0958".repeat(1000) })).toEqual(receipt);
  // Read once and expected in both reports: the id made for the first send has to be reused by the
  // second.
  const machineId = core.secrets.read("machineId");
  const common = {
    kind: "display",
    content: shown.ok && (shown.data as { content: unknown }).content,
    appVersion: "1.2.3",
    platform: "macOS",
    machineId,
    deviceName: "Lessora",
    screen: null,
    storeSize: null,
  };
  expect(machineId).toMatch(/^[0-9a-f]{32}$/);
  expect(sent).toEqual([
    [null, { ...common, body: null }],
    ["mã", { ...common, body: "\u0915\u093c".repeat(500) }],
  ]);
  for (const report of sent as [unknown, unknown][]) FeedbackReport.parse(report[1]);

  const refused = { ok: false, code: "NOT_FOUND" };
  expect(await commands.sendDisplayReport({ ...report, messageId: questionId, note: null })).toEqual(refused);
  expect(await commands.previewDisplayReport({ ...report, messageId: 99 })).toEqual(refused);
  // Still the two reports from before: the refused commands stopped ahead of the client.
  expect(sent).toHaveLength(2);
});

// Each row gives the client's reply and the result the interface gets. The waiting time and the
// parameters must survive the trip through the error.
test.each<[string, Awaited<ReturnType<Client["feedback"]>>, object]>([
  [
    "a refusal of the backend passes as it is",
    { ok: false, code: "FEEDBACK_QUEUE_FULL", retryAfter: 30, params: { count: 2 } },
    { ok: false, code: "FEEDBACK_QUEUE_FULL", retryAfter: 30, params: { count: 2 } },
  ],
  ["an answer that broke off", { ok: false, code: "CONNECTION_LOST" }, { ok: false, code: "CONNECTION_FAILED" }],
])("a report that did not arrive: %s", async (_, reply, expected) => {
  const { core, messageId } = coreWithAnswer();
  const commands = displayReportCommands({ core, client: { feedback: async () => reply } });
  expect(await commands.sendDisplayReport({ messageId, surface: "panel", note: null })).toEqual(expected);
});

test("nothing is sent from a machine that cannot keep its id", async () => {
  // Without encryption the secrets store cannot keep a new machine id, which has to stop the
  // command before it reaches the client.
  const { core, messageId } = coreWithAnswer({ encryption: { ...testEncryption, available: () => false } });
  const feedback = vi.fn<Client["feedback"]>();
  const commands = displayReportCommands({ core, client: { feedback } });
  const reply = await commands.sendDisplayReport({ messageId, surface: "panel", note: null });
  expect(reply).toEqual({ ok: false, code: "ENCRYPTION_UNAVAILABLE" });
  expect(feedback).not.toHaveBeenCalled();
});
