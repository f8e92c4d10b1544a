/** Conversations and search results as the main process would tell of them. */
import type { ConversationView, MessageView } from "#core/assistant/conversation.ts";
import type { RetrievalResult } from "#core/documents/retrieval.ts";
import type { ScreenContext } from "../assistant/store.ts";
import { fakeProject } from "./fake-projects.ts";

const AT = "2025-01-05T07:30:00.000Z";
export const DOCUMENT_ID = "00000000-0000-4000-8000-0000000000d1";

/** Numbers its messages from 1; one without a role is an answer. */
export const fakeConversation = (id: number, ...messages: Partial<MessageView>[]): ConversationView => ({
  conversation: { id, projectId: null, title: "", createdAt: AT, updatedAt: AT, messageCount: messages.length },
  messages: messages.map((message, index) => ({
    id: index + 1,
    seq: index + 1,
    role: "assistant",
    text: "",
    blocks: [],
    ran: [],
    context: [],
    callId: null,
    usage: null,
    amount: null,
    stopped: false,
    errorCode: null,
    createdAt: AT,
    ...message,
  })),
  liveCallId: null,
});

/** The numbered articles of one law. */
export const fakePassages = (...articles: number[]): RetrievalResult => ({
  header: [{ documentId: DOCUMENT_ID, name: "Luật.pdf", genre: "regulation", outline: [], outlineBlocks: [] }],
  passages: articles.map((article) => ({
    chunkId: `${DOCUMENT_ID}:c${article}`,
    documentId: DOCUMENT_ID,
    sectionId: null,
    path: `Điều ${article}`,
    label: null,
    unit: "article",
    text: "Nội dung",
    blockIds: [],
    pathBlocks: [],
    pages: [1],
    score: 1,
    why: "fts",
    excluded: false,
    stamp: "0123abcd",
  })),
  usedChars: 0,
  droppedCandidates: 0,
  excludedSkipped: 0,
});

/** An exam's screen in the fake project of that number. */
export function fakeScreen(project: number, changes: Partial<ScreenContext> = {}): ScreenContext {
  const { id, name, level } = fakeProject(project);
  const about = { id, name, level, aiOff: false, archived: false };
  return { screen: "exam", projectId: id, project: about, items: [], commands: ["open_screen"], ...changes };
}
