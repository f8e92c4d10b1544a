/**
 * The browser's debugging protocol over its pipe: JSON messages, each ended by a zero byte. One `Session` speaks to the
 * browser itself, and one to every page or frame that was attached.
 */
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Listener = (params: never) => void;

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** Refuses a command that the browser refused, or that it can no longer answer. */
export class ProtocolError extends Error {
  override name = "ProtocolError";
}

/** The browser closes its pipe on a message of more than 100 MiB. */
const MAX_MESSAGE_BYTES = 96 * 2 ** 20;

/** Something at the other end that takes commands and reports events. */
export interface Session {
  readonly id: string | undefined;
  send<M extends keyof Commands>(method: M, ...params: Commands[M]["paramsType"]): Promise<Commands[M]["returnType"]>;
  /** Sends a command whose answer nobody needs; a page that is gone by then is no fault. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]["paramsType"]): void;
  /** Answers a function that ends this subscription. */
  on<M extends keyof Events>(event: M, listener: (...params: Events[M]) => void): () => void;
}

/** A second client of the same browser, which sees only the sessions that it attached itself. */
export interface Guest {
  send(message: string): void;
  close(): void;
}

export function Connection(input: Readable, output: Writable) {
  const waiting = new Map<number, { session: string | undefined; settle: (reply: Message) => void }>();
  const listeners = new Map<string, Map<string, Set<Listener>>>();
  const taps = new Set<(message: Message) => boolean>();
  let lastId = 0;
  let closed = false;
  let parts: Buffer[] = [];

  function write(message: Message) {
    const text = `${JSON.stringify(message)}\0`;
    if (Buffer.byteLength(text) > MAX_MESSAGE_BYTES) {
      receive({ id: message.id, error: { message: "The message is too large." } });
    } else if (!closed) output.write(text);
  }

  function receive(message: Message) {
    if (message.id !== undefined) {
      const call = waiting.get(message.id);
      waiting.delete(message.id);
      call?.settle(message);
      return;
    }
    for (const tap of taps) if (tap(message)) return;
    const session = message.sessionId ?? "";
    for (const listener of [...(listeners.get(session)?.get(message.method!) ?? [])]) listener(message.params as never);
    if (message.method === "Target.detachedFromTarget") forget((message.params as { sessionId: string }).sessionId);
  }

  /** A session that is gone answers nothing more: what still waits for it fails now. */
  function forget(session: string) {
    listeners.delete(session);
    for (const [id, call] of waiting) {
      if (call.session !== session) continue;
      waiting.delete(id);
      call.settle({ error: { message: "The page is gone." } });
    }
  }

  function end() {
    if (closed) return;
    closed = true;
    for (const call of waiting.values()) call.settle({ error: { message: "The browser is gone." } });
    waiting.clear();
  }

  input.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let zero = chunk.indexOf(0); zero >= 0; zero = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, zero));
      start = zero + 1;
      const text = (parts.length === 1 ? parts[0]! : Buffer.concat(parts)).toString();
      parts = [];
      receive(JSON.parse(text));
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
  input.on("close", end);
  input.on("error", end);
  output.on("error", end);

  function session(id?: string): Session {
    const send: Session["send"] = (method, ...params) =>
      new Promise((resolve, reject) => {
        if (closed) return reject(new ProtocolError(`${method}: The browser is gone.`));
        const call = ++lastId;
        waiting.set(call, {
          session: id,
          settle: ({ error, result }) =>
            error ? reject(new ProtocolError(`${method}: ${error.message}`)) : resolve(result as never),
        });
        write({ id: call, sessionId: id, method, params: params[0] ?? {} });
      });
    return {
      id,
      send,
      tell: (method, ...params) => void send(method, ...params).catch(() => {}),
      on(event, listener) {
        const own = listeners.get(id ?? "") ?? new Map<string, Set<Listener>>();
        listeners.set(id ?? "", own);
        const all = own.get(event) ?? new Set();
        own.set(event, all.add(listener as unknown as Listener));
        return () => all.delete(listener as unknown as Listener);
      },
    };
  }

  const browser = session();

  /** Lets a test drive the same browser with a client of its own, without a port that others could reach. */
  async function guest(onMessage: (message: string) => void): Promise<Guest> {
    const { sessionId } = await browser.send("Target.attachToBrowserTarget");
    const own = new Set([sessionId]);
    const tap = (message: Message) => {
      if (!message.sessionId || !own.has(message.sessionId)) return false;
      if (message.method === "Target.attachedToTarget") own.add((message.params as { sessionId: string }).sessionId);
      onMessage(
        JSON.stringify({ ...message, sessionId: message.sessionId === sessionId ? undefined : message.sessionId }),
      );
      return true;
    };
    taps.add(tap);
    return {
      send(text) {
        const message: Message = JSON.parse(text);
        const call = ++lastId;
        const settle = (reply: Message) =>
          onMessage(JSON.stringify({ ...reply, id: message.id, sessionId: message.sessionId }));
        waiting.set(call, { session: message.sessionId, settle });
        write({ ...message, id: call, sessionId: message.sessionId ?? sessionId });
      },
      close: () => taps.delete(tap),
    };
  }

  return { browser, session, guest };
}
export type Connection = ReturnType<typeof Connection>;
