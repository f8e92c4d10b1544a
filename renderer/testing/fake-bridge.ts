/**
 * Stands in for the main process, in tests and while a screen is being built. Handlers get the checked input and answer
 * the command's data; what they answer is checked against the contract, so that no screen is built on impossible data.
 */
import type { z } from "zod";
import type { AssistantStreamEnvelope } from "#core/assistant/stream.ts";
import type { ChangeTopic } from "#core/base/channels.ts";
import type { ErrorParams, ErrorReply, IpcErrorCode } from "#core/base/errors.ts";
import { COMMANDS, type CommandName, findCommand } from "#core/commands.ts";
import type { Bridge } from "../shell/bridge.ts";

type Input<Name extends CommandName> = z.output<(typeof COMMANDS)[Name]["input"]>;
type Data<Name extends CommandName> = z.input<(typeof COMMANDS)[Name]["output"]>;

/** A handler throws `refusal(…)` to refuse, and returns a promise to answer late. */
export type FakeHandlers = { [Name in CommandName]?: (input: Input<Name>) => Data<Name> | Promise<Data<Name>> };

class Refusal extends Error {
  readonly reply: ErrorReply;
  constructor(reply: ErrorReply) {
    super(reply.code);
    this.reply = reply;
  }
}

export const refusal = (code: IpcErrorCode, params?: ErrorParams, retryAfter?: number) =>
  new Refusal({ ok: false, code, ...(params && { params }), ...(retryAfter && { retryAfter }) });

/** What crosses the real bridge is JSON: members without a value are gone on the other side. */
const cross = (value: unknown): unknown => (value === undefined ? undefined : JSON.parse(JSON.stringify(value)));

/** Puts a fake bridge on the window as `lessora`, in place of an earlier one. */
export function installFakeBridge(handlers: FakeHandlers = {}) {
  const topicListeners = new Set<(topic: unknown) => void>();
  const streamListeners = new Set<(message: unknown) => void>();
  const calls: { command: CommandName; input: unknown }[] = [];

  const fake = {
    /** May be replaced one by one, between or during calls. */
    handlers: { ...handlers },
    /** What the page asked for, oldest first. */
    calls,
    /** Every answer waits so many milliseconds. */
    delay: 0,
    inputsOf: <Name extends CommandName>(name: Name) =>
      calls.filter((call) => call.command === name).map((call) => call.input as Input<Name>),
    emit(topic: ChangeTopic) {
      for (const listener of [...topicListeners]) listener(topic);
    },
    stream(envelope: AssistantStreamEnvelope) {
      for (const listener of [...streamListeners]) listener(cross(envelope));
    },
    /** How many listeners the page has on the bridge now. */
    listening: () => ({ changed: topicListeners.size, stream: streamListeners.size }),
  };

  async function answer(command: string, sent: unknown) {
    const name = command as CommandName;
    const input = findCommand(command)?.input.safeParse(cross(sent));
    if (!input?.success) {
      const field = input?.error.issues[0]?.path.join(".");
      return refusal("INVALID_INPUT", field ? { field } : undefined).reply;
    }
    calls.push({ command: name, input: input.data });
    if (fake.delay > 0) await new Promise((resolve) => setTimeout(resolve, fake.delay));
    const handler = fake.handlers[name] as ((input: unknown) => unknown) | undefined;
    if (!handler) throw report(`The fake bridge has no handler for "${name}".`);
    try {
      const data = cross(await handler(input.data));
      const output = COMMANDS[name].output.safeParse(data);
      if (!output.success) throw report(`The fake answer of "${name}" breaks the contract: ${output.error.message}`);
      return { ok: true, data };
    } catch (error) {
      if (error instanceof Refusal) return error.reply;
      throw error;
    }
  }

  const bridge: Bridge = {
    invoke: answer,
    onChanged: (listener) => listen(topicListeners, listener),
    onStream: (listener) => listen(streamListeners, listener),
  };
  Object.defineProperty(globalThis, "lessora", { value: bridge, configurable: true, enumerable: true });
  return fake;
}

function listen<Listener>(listeners: Set<Listener>, listener: Listener) {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** The page only sees "BRIDGE_FAILED"; thrown once more on its own, the fault also fails the test or reaches the console. */
function report(message: string) {
  const fault = new Error(message);
  queueMicrotask(() => {
    throw fault;
  });
  return fault;
}
