/**
 * Recognition under a time limit. Tesseract cannot be interrupted and may take minutes over the foliage in a photograph,
 * so a probe runs on a thread of its own, which can be ended.
 */
import { MessageChannel, type MessagePort, receiveMessageOnPort, Worker } from "node:worker_threads";
import type { WorkerResources } from "../messages.ts";

export class ProbeTimeout extends Error {
  override name = "ProbeTimeout";
  constructor() {
    super("the Tesseract probe ran out of time");
  }
}

export interface ProbeThreadData {
  resources: WorkerResources;
  /** Images arrive and answers leave here. */
  port: MessagePort;
  /** Shared; becomes 1 once an answer lies in the port. */
  answered: Int32Array;
}

const HEAP_MB = 128;
const START_MS = 20_000;

function untilReady(thread: Worker) {
  let late: NodeJS.Timeout;
  return new Promise((resolve, reject) => {
    thread.once("message", resolve).on("error", reject);
    thread.once("exit", () => reject(new Error("the Tesseract thread ended")));
    late = setTimeout(() => reject(new Error("Tesseract did not start on its thread")), START_MS);
  }).finally(() => clearTimeout(late));
}

export async function startProbeThread(resources: WorkerResources, probeMs: number) {
  const answered = new Int32Array(new SharedArrayBuffer(4));
  const { port1: port, port2 } = new MessageChannel();
  const thread = new Worker(new URL("./probe-thread.ts", import.meta.url), {
    workerData: { resources, port: port2, answered } satisfies ProbeThreadData,
    transferList: [port2],
    resourceLimits: { maxOldGenerationSizeMb: HEAP_MB },
  });
  let alive = true;
  thread.once("exit", () => {
    alive = false;
  });
  async function close() {
    alive = false;
    port.close();
    await thread.terminate();
  }

  try {
    await untilReady(thread);
  } catch (error) {
    await close();
    throw error;
  }
  thread.unref();

  return {
    /** Blocks the calling thread, for `probeMs` at most. After a failure the probe is good only for closing. */
    recognize(image: Uint8Array): string {
      if (!alive) throw new ProbeTimeout();
      Atomics.store(answered, 0, 0);
      port.postMessage(image);
      if (Atomics.wait(answered, 0, 0, probeMs) === "timed-out") throw new ProbeTimeout();
      const tsv = receiveMessageOnPort(port)?.message;
      if (typeof tsv !== "string") throw new Error("Tesseract could not read the image");
      return tsv;
    },
    close,
  };
}
