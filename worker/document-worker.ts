/**
 * The script of the document worker's thread. It inspects, reads or recognises what each message brings, keeps no
 * document from one to the next, and reports as it goes: the pool ends a thread that falls silent.
 */
import { type MessagePort, parentPort, workerData } from "node:worker_threads";
import { CodedError } from "#core/base/coded-error.ts";
import { inspectChecked } from "./inspect.ts";
import type { WorkerReply, WorkerRequest, WorkerStartData } from "./messages.ts";
import { OcrEngine } from "./ocr/engine.ts";
import { readDocument } from "./read-document.ts";

type Reply = (reply: WorkerReply) => void;

async function perform(request: WorkerRequest, engine: OcrEngine | undefined, reply: Reply) {
  const { id } = request;
  if (request.op === "inspect") return inspectChecked(request.bytes);
  if (request.op === "recognize") {
    if (!engine) throw new Error("the document worker has no OCR files");
    return engine.recognize(request.image, () => reply({ id, type: "beat" }));
  }
  try {
    return await readDocument(request.input, {
      onStart: (page) => reply({ id, type: "start", page }),
      onPage: (done, total) => reply({ id, type: "progress", done, total }),
      holdsText: engine?.holdsText,
      pictureHoldsText: engine?.pictureHoldsText,
    });
  } finally {
    // A recogniser learns from what it has seen and never gives memory back: each document gets a probe of its own.
    await engine?.close();
  }
}

/** Only the code leaves the thread: a library's message may quote the teacher's document. */
function errorReply(id: number, error: unknown): WorkerReply {
  if (!(error instanceof CodedError)) return { id, type: "error", code: null };
  return { id, type: "error", code: error.code, ...(error.params && { params: error.params }) };
}

function serveWorkerMessages(port: MessagePort, engine: OcrEngine | undefined) {
  const reply: Reply = (message) => port.postMessage(message);
  port.on("message", async (request: WorkerRequest) => {
    const { id } = request;
    reply({ id, type: "accepted" });
    try {
      reply({ id, type: "result", value: await perform(request, engine, reply) });
    } catch (error) {
      reply(errorReply(id, error));
    }
  });
}

// The PDF renderer fetches pages ahead, and nobody awaits those that are damaged: such a rejection would end the thread,
// perhaps during the next document. Every failure that matters reaches `perform` through a promise that is awaited.
process.on("unhandledRejection", () => {});

const { resources }: WorkerStartData = workerData ?? {};
if (parentPort) serveWorkerMessages(parentPort, resources && OcrEngine(resources));
