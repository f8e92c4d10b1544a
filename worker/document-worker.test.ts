/*
 * Runs the worker script in real threads and checks the replies it posts for inspecting, reading
 * and recognising. `ask` sends one job and gathers replies up to the final one, and `read` builds
 * on it to parse the finished reading. Most tests share one thread, so they also show that a job
 * leaves it fit for the next. Tests that need OCR files, or that end the thread, start their own.
 */
import { on } from "node:events";
import { Worker } from "node:worker_threads";
import { PDFDocument, PDFName } from "@cantoo/pdf-lib";
import { afterAll, expect, test } from "vitest";
import { DocumentReading } from "#core/documents/reading.ts";
import { toPgm } from "#core/picture/gray.ts";
import { resolveDocumentResources } from "#main/documents/engine/resources.ts";
import { spawnDocumentWorker } from "#main/documents/engine/worker-pool.ts";
import type { ReadInput, WorkerJob, WorkerReply } from "./messages.ts";
import { parseTsv } from "./ocr/tsv.ts";
import { docxFile, pptxFile } from "./testing/office-files.ts";
import { DOCUMENT_ID } from "./testing/pages.ts";
import { pdfFile, textPage } from "./testing/pdf-files.ts";
import { printedPage } from "./testing/printed-page.ts";

const SCRIPT = new URL("./document-worker.ts", import.meta.url);
/**
 * Started without `workerData`, so this thread has no OCR engine; the test of recognition without
 * OCR files depends on that.
 */
const worker = new Worker(SCRIPT);
afterAll(() => worker.terminate());

/**
 * Replies are not matched by id, so jobs on one thread must be awaited one after another. Posting
 * before listening loses nothing, because the loop attaches its listener in the same turn, before
 * a reply can be delivered. Leaving the loop removes the listener.
 */
async function ask(job: WorkerJob, thread = worker) {
  const replies: WorkerReply[] = [];
  thread.postMessage({ id: 7, ...job });
  for await (const [reply] of on(thread, "message")) {
    replies.push(reply);
    if (reply.type === "result" || reply.type === "error") break;
  }
  return replies;
}

async function read(input: Omit<ReadInput, "documentId">) {
  const replies = await ask({ op: "read", input: { documentId: DOCUMENT_ID, ...input } });
  // After an error reply the schema is given false instead of a reading.
  const last = replies.at(-1)!;
  return { replies, reading: DocumentReading.parse(last.type === "result" && last.value) };
}

/**
 * The width is written as eight hex digits: 800 becomes 00000320, and 0 gives the picture without
 * width.
 */
const png = (width: number) =>
  new Uint8Array(Buffer.from(`89504e470d0a1a0a0000000d49484452${width.toString(16).padStart(8, "0")}00000258`, "hex"));
const emptyPages = (count: number) => pdfFile(Array(count).fill(""));
const SENTENCE = "Học sinh đọc kỹ đề bài rồi trả lời các câu hỏi ở bên dưới";

test.each([
  [
    "300 pages",
    emptyPages(300),
    { value: { kind: "pdf", ext: "pdf", pages: 300, tree: { count: 300, broken: false } } },
  ],
  ["301 pages", emptyPages(301), { code: "DOCUMENT_TOO_MANY_PAGES", params: { count: 300 } }],
  ["a PDF of nothing", new TextEncoder().encode("%PDF-1.7"), { code: "DOCUMENT_UNREADABLE" }],
  ["a Word file", docxFile(""), { value: { kind: "docx", ext: "docx", pages: 1 } }],
  ["no slides", pptxFile([]), { code: "DOCUMENT_UNREADABLE" }],
  ["a picture", png(800), { value: { kind: "image", ext: "png", pages: 1 } }],
  ["a picture without width", png(0), { code: "DOCUMENT_UNREADABLE" }],
  ["plain text", new TextEncoder().encode("xin chào"), { code: "DOCUMENT_UNSUPPORTED" }],
])("inspect %s", async (_, bytes, outcome) => {
  // The whole list is compared, so an inspection must send nothing between its acceptance and its
  // outcome. The strict comparison also rejects a `params` key that is present but undefined.
  expect(await ask({ op: "inspect", bytes })).toStrictEqual([
    { id: 7, type: "accepted" },
    { id: 7, type: "code" in outcome ? "error" : "result", ...outcome },
  ]);
});

// Rejections from the damaged pages may surface only during the following job, so the proof is
// that the same thread still answers a second one. The outcome of the first is left open.
test("damaged pages that nobody asks for do not end the thread", async () => {
  const strayKids = Array(3).fill("<< /Length 1 >>\nstream\nwithout an end");
  await ask({ op: "inspect", bytes: pdfFile([""], { strayKids }) });
  expect((await ask({ op: "inspect", bytes: emptyPages(1) })).at(-1)).toMatchObject({ type: "result" });
});

test("without OCR files, recognition fails and says nothing more", async () => {
  // The missing engine is noticed before the empty image is looked at. It raises a plain error, so
  // the code is null and the message stays in the thread.
  expect((await ask({ op: "recognize", image: new Uint8Array() })).at(-1)).toStrictEqual({
    id: 7,
    type: "error",
    code: null,
  });
});

test("with OCR files, a page is recognised", async ({ onTestFinished }) => {
  const thread = new Worker(SCRIPT, { workerData: { resources: resolveDocumentResources({ isPackaged: false }) } });
  onTestFinished(async () => void (await thread.terminate()));
  // Beats may come before the result, so only the last reply is read.
  const last = (await ask({ op: "recognize", image: toPgm(await printedPage(["Học sinh làm bài"])) }, thread)).at(-1)!;
  expect(parseTsv(String(last.type === "result" && last.value)).map(({ text }) => text)).toEqual([
    "Học",
    "sinh",
    "làm",
    "bài",
  ]);
});

test("a page that unpacks to more than the thread may hold ends it", async () => {
  const file = await PDFDocument.create();
  // 2 ** 27 equal characters, about 134 million, deflate to a small stream, so the file is light
  // to send and grows only when the page is unpacked.
  const contents = file.context.flateStream("\n".repeat(2 ** 27));
  file.addPage().node.set(PDFName.of("Contents"), file.context.register(contents));
  const bytes = await file.save();
  const thread = spawnDocumentWorker(resolveDocumentResources({ isPackaged: false }), 100);
  // `ask` returns only on a result or an error reply, and neither comes here, so the replies are
  // gathered by hand until the thread exits.
  const replies: WorkerReply[] = [];
  thread.on("message", (reply) => replies.push(reply));
  thread.postMessage({ id: 7, op: "read", input: { documentId: DOCUMENT_ID, kind: "pdf", bytes } });
  await new Promise<void>((ended) => thread.on("exit", ended));
  // The page was begun, but no progress, result or error followed.
  expect(replies.map(({ type }) => type)).toEqual(["accepted", "start"]);
});

test("a read reports each page, and turns a legacy font into Unicode", async () => {
  const line = "Häc sinh ®\u00adîc ®äc kü ®Ò bµi råi tr¶ lêi c¸c c©u hái ë bªn d\u00adíi.";
  const { replies, reading } = await read({
    kind: "pdf",
    bytes: pdfFile([textPage(...Array(5).fill(line)), ""], { font: "VnTime" }),
  });
  // Each page gives a start and a progress, the blank second page included.
  expect(replies.map(({ type }) => type)).toEqual(["accepted", "start", "progress", "start", "progress", "result"]);
  expect(reading.pages.map(({ route }) => route)).toEqual(["converted", "text_ok"]);
  expect(reading.blocks[0]).toMatchObject({
    id: `${DOCUMENT_ID}:p1:b1`,
    source: "pdf_text_converted",
    text: expect.stringMatching(/^Học sinh được đọc kỹ/),
  });
  expect([reading.status, reading.report.pass]).toEqual(["read_not_mapped", true]);
});

test("a picture waits for recognition, and is then laid out from the recognised lines", async () => {
  // An empty `ocr` list holds no entry for page 1, so the page goes on waiting and the reading is
  // partial. An entry with no lines would end the wait.
  const waiting = (await read({ kind: "image", bytes: png(800), ocr: [] })).reading;
  expect(waiting).toMatchObject({
    status: "partial",
    blocks: [],
    pages: [{ route: "needs_ocr", width: 800, imageRatio: 1 }],
  });
  const lines = [0, 1, 2, 3, 4].map((row) => ({
    text: SENTENCE,
    box: { x: 0.1, y: 0.2 + row * 0.025, w: 0.8, h: 0.02 },
  }));
  const { reading } = await read({ kind: "image", bytes: png(800), ocr: [{ pageNo: 1, lines }] });
  // The five lines must join into a single paragraph, since the arrays are matched by length too.
  // `imageRatio` falls from 1 to 0 once recognised text has been taken in.
  expect(reading).toMatchObject({
    status: "read_not_mapped",
    pages: [{ route: "text_ok", slide: false, imageRatio: 0 }],
    blocks: [{ type: "paragraph", source: "ocr", bboxQuality: "approx" }],
  });
});
