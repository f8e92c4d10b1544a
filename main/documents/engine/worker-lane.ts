/**
 * One worker thread and the jobs that wait for it. A bad file can hang or kill the thread; the lane then fails that job
 * alone, and the next one gets a new thread. Only silence counts as hanging: every reply gives a job more time.
 */
import { CodedError } from "#core/base/coded-error.ts";
import type { WorkerJob, WorkerReply, WorkerRequest } from "#worker/messages.ts";

/** As much of a worker thread as a lane needs. */
export interface WorkerHandle {
  on(event: "message", listener: (reply: WorkerReply) => void): unknown;
  on(event: "error" | "exit", listener: () => void): unknown;
  postMessage(request: WorkerRequest): void;
  /** Settles when the thread is gone. */
  terminate(): Promise<unknown>;
}

/** The worker hung or died. `page` is the one that it had last begun. */
export class ReaderStall extends CodedError {
  override name = "ReaderStall";
  readonly page: number | null;
  constructor(page: number | null) {
    super("DOCUMENT_UNREADABLE");
    this.page = page;
  }
}

/** The job was called off; nothing is wrong with its file. */
export class AbortError extends Error {
  override name = "AbortError";
  constructor() {
    super("stopped");
  }
}

export interface LaneJob {
  request: WorkerJob;
  /** The longest silence, and the longest time in all. */
  stallMs: number;
  ceilingMs?: number;
  /** The job must not run on a thread that has done another. */
  fresh?: boolean;
  signal?: AbortSignal;
  /** Hears every reply but the last. */
  onReply?(reply: WorkerReply): void;
}

interface QueuedJob extends LaneJob {
  resolve(value: unknown): void;
  reject(error: Error): void;
  retried?: boolean;
}

interface RunningJob {
  job: QueuedJob;
  id: number;
  started: number | null;
  heard: boolean;
  stallTimer?: NodeJS.Timeout;
  ceilingTimer?: NodeJS.Timeout;
  onAbort(): void;
}

/** A new thread loads its code before it can answer. */
const STARTING_GRACE_MS = 30_000;

export function WorkerLane({ spawn, idleMs }: { spawn: () => WorkerHandle; idleMs: number }) {
  const queue: QueuedJob[] = [];
  let worker: WorkerHandle | undefined;
  let terminated: Promise<unknown> = Promise.resolve();
  let running: RunningJob | undefined;
  let lastId = 0;
  let idleTimer: NodeJS.Timeout | undefined;
  let closed = false;

  /** From now on nothing that the thread says is heard. */
  function terminate() {
    const thread = worker;
    worker = undefined;
    terminated = Promise.allSettled([terminated, thread?.terminate()]);
    return terminated;
  }

  /** Ends a run, unless something else has ended it first. */
  function finish(run: RunningJob, settle: (job: QueuedJob) => void) {
    if (running !== run) return;
    running = undefined;
    clearTimeout(run.stallTimer);
    clearTimeout(run.ceilingTimer);
    run.job.signal?.removeEventListener("abort", run.onAbort);
    settle(run.job);
    pump();
  }

  const fail = (run: RunningJob, error: Error) => finish(run, (job) => job.reject(error));
  const cutOff = (run: RunningJob, error: Error) => terminate().then(() => fail(run, error));
  const cutOffIn = (run: RunningJob, ms: number) => setTimeout(() => cutOff(run, new ReaderStall(run.started)), ms);

  function onReply(reply: WorkerReply) {
    const run = running;
    if (run?.id !== reply.id) return;
    run.heard = true;
    if (reply.type === "result") return finish(run, (job) => job.resolve(reply.value));
    if (reply.type === "error") {
      return fail(run, reply.code ? new CodedError(reply.code, reply.params) : new Error("the document worker failed"));
    }
    if (reply.type === "start") run.started = reply.page;
    clearTimeout(run.stallTimer);
    run.stallTimer = cutOffIn(run, run.job.stallMs);
    run.job.onReply?.(reply);
  }

  function onDeath() {
    worker = undefined;
    const run = running;
    if (!run) return;
    // A thread that died before its first word may never have seen the job.
    if (!run.heard && !run.job.retried) finish(run, (job) => queue.unshift({ ...job, retried: true }));
    else fail(run, run.started === null ? new CodedError("DOCUMENT_UNREADABLE") : new ReaderStall(run.started));
  }

  function startWorker() {
    const thread = spawn();
    const onEnd = () => worker === thread && onDeath();
    thread.on("message", (reply) => worker === thread && onReply(reply));
    thread.on("error", onEnd);
    thread.on("exit", onEnd);
    return thread;
  }

  function start(job: QueuedJob) {
    if (job.fresh) terminate();
    lastId += 1;
    const run: RunningJob = {
      job,
      id: lastId,
      started: null,
      heard: false,
      onAbort: () => cutOff(run, new AbortError()),
    };
    running = run;
    job.signal?.addEventListener("abort", run.onAbort);
    if (job.ceilingMs) run.ceilingTimer = cutOffIn(run, job.ceilingMs);
    run.stallTimer = cutOffIn(run, job.stallMs + (worker ? 0 : STARTING_GRACE_MS));
    try {
      worker ??= startWorker();
      worker.postMessage({ ...job.request, id: run.id });
    } catch {
      fail(run, new CodedError("DOCUMENT_UNREADABLE"));
    }
  }

  function pump() {
    if (running || closed) return;
    clearTimeout(idleTimer);
    while (queue[0]?.signal?.aborted) queue.shift()!.reject(new AbortError());
    const job = queue.shift();
    if (job) start(job);
    else if (worker) idleTimer = setTimeout(terminate, idleMs);
  }

  return {
    run: (job: LaneJob) =>
      new Promise<unknown>((resolve, reject) => {
        if (closed) throw new AbortError();
        queue.push({ ...job, resolve, reject });
        pump();
      }),
    /** For good. */
    async close() {
      closed = true;
      for (const job of queue.splice(0)) job.reject(new AbortError());
      clearTimeout(idleTimer);
      await terminate();
      if (running) fail(running, new AbortError());
    },
  };
}
export type WorkerLane = ReturnType<typeof WorkerLane>;
