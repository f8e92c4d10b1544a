/** Follows a streamed answer of the backend service to its end, one event a line. */
import { z } from "zod";
import { BackendStreamEvent, NDJSON_CONTENT_TYPE } from "#core/assistant/stream.ts";
import { isRecord } from "#core/base/values.ts";
import { cleanAnswer } from "../clean-answer.ts";
import { NdjsonLines } from "../ndjson-lines.ts";
import { readBody, readErrorBody, type StreamOutcome, transportFailure } from "./replies.ts";

/** Hears every event in order, as soon as its line is read; must not throw. */
export type StreamListener = (event: BackendStreamEvent) => void;

interface Stream {
  send(signal: AbortSignal): Promise<Response>;
  signal: AbortSignal;
  onEvent: StreamListener;
  totalMs: number;
  /** The longest silence between two chunks. */
  idleMs: number;
}

export async function followStream({ send, signal, onEvent, totalMs, idleMs }: Stream): Promise<StreamOutcome> {
  if (signal.aborted) return { kind: "aborted" };
  // A controller keeps its first reason: whoever stops the answer first decides how it ended.
  const stop = new AbortController();
  const stopForCaller = () => stop.abort("caller");
  const brokenOff = (): StreamOutcome =>
    stop.signal.reason === "caller" ? { kind: "aborted" } : { kind: "lost", transport: true };
  signal.addEventListener("abort", stopForCaller);
  const total = setTimeout(() => stop.abort("total"), totalMs);
  let idle: NodeJS.Timeout | undefined;

  async function readEvents(reader: ReadableStreamDefaultReader<Uint8Array>): Promise<StreamOutcome> {
    const decoder = new TextDecoder();
    const lines = NdjsonLines();
    while (!stop.signal.aborted) {
      clearTimeout(idle);
      idle = setTimeout(() => stop.abort("idle"), idleMs);
      const { done, value } = await reader.read();
      if (stop.signal.aborted) break;
      const complete = lines.push(decoder.decode(value, { stream: !done }));
      const outcome = deliver(done ? [...complete, ...lines.end()] : complete, onEvent);
      if (outcome) return outcome;
      if (done) break;
    }
    return brokenOff();
  }

  let response: Response | undefined;
  try {
    response = await send(stop.signal);
    if (!response.ok) return { kind: "refused", ...readErrorBody(await response.text()).refusal };
    const reader = response.body?.getReader();
    stop.signal.addEventListener("abort", () => reader?.cancel().catch(() => {}));
    if (!reader || !response.headers.get("content-type")?.startsWith(NDJSON_CONTENT_TYPE)) return { kind: "lost" };
    return await readEvents(reader);
  } catch (error) {
    const unreached = !response && !stop.signal.aborted && transportFailure(error) === "CONNECTION_FAILED";
    return unreached ? { kind: "refused", code: "CONNECTION_FAILED", transport: true } : brokenOff();
  } finally {
    clearTimeout(total);
    clearTimeout(idle);
    signal.removeEventListener("abort", stopForCaller);
    // Whatever the backend still has to say is not read.
    stop.abort("ended");
  }
}

/** A block was read from JSON that the model wrote; prose was not. */
const StreamLine = z.preprocess(
  (event) => (isRecord(event) && event.type === "block" ? cleanAnswer(event) : event),
  BackendStreamEvent,
);

/** Passes the events on, up to the line that ends the answer; nothing when none does. */
function deliver(lines: string[], onEvent: StreamListener): StreamOutcome | undefined {
  for (const line of lines.filter((line) => line.trim() !== "")) {
    const event = readBody(StreamLine, line);
    if (!event) return { kind: "lost" };
    onEvent(event);
    if (event.type === "done" || event.type === "error") return { kind: "finished", last: event.type };
  }
  return undefined;
}
