/**
 * The main process never reads a document itself. Three lanes of the document worker do, one for each kind of work, so
 * that a new file is inspected at once while one book is read and another recognised.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import type { ReadInput, WorkerJob, WorkerResults, WorkerStartData } from "#worker/messages.ts";
import type { ReadOptions } from "#worker/read-page.ts";
import type { DocumentResources } from "./resources.ts";
import { type LaneJob, type WorkerHandle, WorkerLane } from "./worker-lane.ts";

/** Each holds for a thread's heap, and again for what lies outside it, such as the file and its pictures. */
const workerHeapMb = { read: 1408, inspect: 512, recognize: 1024 };

const TIME_LIMITS = {
  inspectStallMs: 60_000,
  readStallMs: 45_000,
  recognizeStallMs: 120_000,
  recognizeCeilingMs: 600_000,
  idleMs: 30_000,
};

export type SpawnWorker = (heapMb: number) => WorkerHandle;

const MEMORY_CHECK_MS = 500;

/** The runtime limits only the heap, while a small font in a file may unpack to gigabytes outside it. */
async function endWhenOverfull(thread: Worker, limitMb: number) {
  try {
    while ((await thread.getHeapStatistics()).external_memory < limitMb * 2 ** 20) await sleep(MEMORY_CHECK_MS);
    await thread.terminate();
  } catch {
    // The thread has ended by itself.
  }
}

export function spawnDocumentWorker(resources: DocumentResources, heapMb: number): WorkerHandle {
  const thread = new Worker(new URL("../../../worker/document-worker.ts", import.meta.url), {
    workerData: { resources } satisfies WorkerStartData,
    resourceLimits: { maxOldGenerationSizeMb: heapMb },
  });
  thread.once("online", () => endWhenOverfull(thread, heapMb));
  return thread;
}

type ReadJobOptions = Pick<ReadOptions, "onStart" | "onPage"> & { signal?: AbortSignal };

export function WorkerPool({ spawn, ...options }: { spawn: SpawnWorker } & Partial<typeof TIME_LIMITS>) {
  const limits = { ...TIME_LIMITS, ...options };
  const lane = (heapMb: number) => WorkerLane({ spawn: () => spawn(heapMb), idleMs: limits.idleMs });
  const lanes = {
    inspect: lane(workerHeapMb.inspect),
    read: lane(workerHeapMb.read),
    recognize: lane(workerHeapMb.recognize),
  };
  const run = <Request extends WorkerJob>(request: Request, job: Omit<LaneJob, "request">) =>
    lanes[request.op].run({ request, ...job }) as Promise<WorkerResults[Request["op"]]>;
  let lastRecognized: string | undefined;

  return {
    inspect: (bytes: Uint8Array) => run({ op: "inspect", bytes }, { stallMs: limits.inspectStallMs }),

    read: (input: ReadInput, { signal, onStart, onPage }: ReadJobOptions = {}) =>
      run(
        { op: "read", input },
        {
          stallMs: limits.readStallMs,
          signal,
          onReply(reply) {
            if (reply.type === "start") onStart?.(reply.page);
            if (reply.type === "progress") onPage?.(reply.done, reply.total);
          },
        },
      ),

    /**
     * The TSV text of a PGM image from the file of this key. A recogniser learns from the pages that it has seen and
     * never gives memory back, so each file gets a new one.
     */
    recognize(image: Uint8Array, fileKey: string) {
      const fresh = fileKey !== lastRecognized;
      lastRecognized = fileKey;
      return run(
        { op: "recognize", image },
        { stallMs: limits.recognizeStallMs, ceilingMs: limits.recognizeCeilingMs, fresh },
      );
    },

    async close() {
      await Promise.all(Object.values(lanes).map(({ close }) => close()));
    },
  };
}
export type WorkerPool = ReturnType<typeof WorkerPool>;
