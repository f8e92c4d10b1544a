/**
 * The channel between a page and this process: the page asks and gets an answer, the process sends without being asked.
 * Values cross as JSON.
 */
import { randomBytes } from "node:crypto";
import type { Session } from "./protocol.ts";

/** What a preload function gets to build the page's own object with. */
export interface PageChannel {
  /** Rejects only when the question itself could not be delivered or answered. */
  ask(channel: string, value: unknown): Promise<unknown>;
  /** Answers a function that ends this subscription and no other. */
  on(channel: string, listener: (value: unknown) => void): () => void;
}

/** Runs in the page before the page's own scripts. It is sent as text: it may use nothing from around it. */
export type Preload = (channel: PageChannel) => void;

/** Answers one question. What it throws reaches the page as a rejection that holds only the error's message. */
export type AnswerPage = (channel: string, value: unknown) => unknown;

function openChannel(sendName: string, receiveName: string): PageChannel {
  const page = globalThis as unknown as Record<string, (text: string) => void>;
  const send = page[sendName]!;
  // The page keeps only what the preload function hands it.
  delete page[sendName];
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, Set<{ listener: (value: unknown) => void }>>();
  let last = 0;
  const receive = (text: string) => {
    const [key, value, failure] = JSON.parse(text);
    if (typeof key === "string") {
      for (const { listener } of [...(listeners.get(key) ?? [])]) {
        try {
          listener(value);
        } catch (error) {
          // The others hear it all the same.
          reportError(error);
        }
      }
      return;
    }
    const call = waiting.get(key);
    waiting.delete(key);
    if (failure === undefined) call?.resolve(value);
    else call?.reject(new Error(failure));
  };
  Object.defineProperty(page, receiveName, { value: receive });
  return {
    ask: (channel, value) =>
      new Promise((resolve, reject) => {
        waiting.set(++last, { resolve, reject });
        send(JSON.stringify([last, channel, value]));
      }),
    on(channel, listener) {
      const entry = { listener };
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(entry));
      return () => all.delete(entry);
    },
  };
}

/**
 * Serves the channel of one page. `isTrusted` judges where a question comes from: the frame and the origin of the script
 * context that asked. Install it before the page loads.
 */
export function Channel(
  page: Session,
  options: { preload: Preload; answer: AnswerPage; isTrusted: (from: { frame: string; origin: string }) => boolean },
) {
  const secret = randomBytes(12).toString("hex");
  const [send, receive] = [`send_${secret}`, `receive_${secret}`];
  /** The script contexts of the page and of the frames that share its process. */
  const contexts = new Map<number, { frame: string; origin: string }>();

  page.on("Runtime.executionContextCreated", ({ context }) => {
    const { isDefault, frameId } = context.auxData ?? {};
    if (isDefault) contexts.set(context.id, { frame: frameId, origin: context.origin });
  });
  page.on("Runtime.executionContextDestroyed", ({ executionContextId }) => contexts.delete(executionContextId));
  page.on("Runtime.executionContextsCleared", () => contexts.clear());

  const delivery = (context: number, message: unknown[]) => ({
    functionDeclaration: `function (text) { ${receive}(text) }`,
    executionContextId: context,
    arguments: [{ value: JSON.stringify(message) }],
    silent: true,
  });
  const deliver = (context: number, message: unknown[]) =>
    page.tell("Runtime.callFunctionOn", delivery(context, message));

  page.on("Runtime.bindingCalled", async ({ name, payload, executionContextId }) => {
    const from = contexts.get(executionContextId);
    if (name !== send || !from || !options.isTrusted(from)) return;
    const [id, channel, value] = JSON.parse(payload);
    try {
      // An answer that the pipe cannot carry fails here, and the page hears why.
      await page.send(
        "Runtime.callFunctionOn",
        delivery(executionContextId, [id, await options.answer(channel, value)]),
      );
    } catch (error) {
      deliver(executionContextId, [id, null, error instanceof Error ? error.message : String(error)]);
    }
  });

  return {
    /** Settles when the next page to be loaded will have its channel. */
    ready: Promise.all([
      page.send("Runtime.enable"),
      page.send("Runtime.addBinding", { name: send }),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `if (globalThis === top) (${options.preload})((${openChannel})("${send}", "${receive}"))`,
      }),
    ]),
    /** Reaches the page that is shown now; without one, nobody hears it. */
    send(channel: string, value: unknown) {
      for (const [id, to] of contexts) if (options.isTrusted(to)) deliver(id, [channel, value]);
    },
  };
}
