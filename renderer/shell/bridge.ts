/**
 * The page's only way to the main process: commands, the topics of what changed, and the streamed answers of the
 * assistant. What arrives is checked here, so that screens can trust it.
 */
import { AssistantStreamEnvelope } from "#core/assistant/stream.ts";
import { type ChangeTopic, isChangeTopic } from "#core/base/channels.ts";
import { type CommandReply, ErrorReply } from "#core/base/errors.ts";
import { COMMANDS, type CommandInput, type CommandName, type CommandOutput } from "#core/commands.ts";

export type Bridge = {
  invoke(command: string, input: unknown): Promise<unknown>;
  /** Both return a function that removes the listener. */
  onChanged(listener: (topic: unknown) => void): () => void;
  onStream(listener: (message: unknown) => void): () => void;
};

/** Absent where the page runs outside the application's window. */
const getBridge = () => (globalThis as { lessora?: Bridge }).lessora;

/** Never throws: whatever goes wrong arrives as an `ErrorReply`. */
export async function callCommand<Name extends CommandName>(
  command: Name,
  input: CommandInput<Name>,
): Promise<CommandReply<CommandOutput<Name>>> {
  let answer: unknown;
  try {
    // Without a bridge this fails like an unreachable one.
    answer = await getBridge()!.invoke(command, input);
  } catch {
    return { ok: false, code: "BRIDGE_FAILED" };
  }
  return checkReply(command, answer);
}

function checkReply<Name extends CommandName>(command: Name, answer: unknown): CommandReply<CommandOutput<Name>> {
  const { ok, data } = (answer ?? {}) as { ok?: unknown; data?: unknown };
  if (ok === false) {
    const refusal = ErrorReply.safeParse(answer);
    if (refusal.success) return refusal.data;
  }
  if (ok === true) {
    const output = COMMANDS[command].output.safeParse(data);
    if (output.success) return { ok: true, data: output.data as CommandOutput<Name> };
  }
  return { ok: false, code: "IPC_MISMATCH" };
}

type TopicListener = (topic: ChangeTopic) => void;

/** However many listen, the bridge has one subscription: it begins with the first listener and ends with the last. */
const subscriptions = new WeakMap<Bridge, { listeners: Set<TopicListener>; end: () => void }>();

/** Returns the function that ends it. */
export function subscribeChanged(listener: TopicListener) {
  const bridge = getBridge();
  if (!bridge) return () => {};
  const subscription = subscriptions.get(bridge) ?? subscribeOnce(bridge);
  // The same function may subscribe twice and is then called twice.
  const own: TopicListener = (topic) => listener(topic);
  subscription.listeners.add(own);
  return () => {
    subscription.listeners.delete(own);
    if (subscription.listeners.size > 0 || subscriptions.get(bridge) !== subscription) return;
    subscriptions.delete(bridge);
    subscription.end();
  };
}

function subscribeOnce(bridge: Bridge) {
  const listeners = new Set<TopicListener>();
  const end = bridge.onChanged((topic) => {
    if (isChangeTopic(topic)) for (const listener of [...listeners]) listener(topic);
  });
  const subscription = { listeners, end };
  subscriptions.set(bridge, subscription);
  return subscription;
}

/** Returns the function that ends it. */
export function subscribeStream(listener: (envelope: AssistantStreamEnvelope) => void) {
  const bridge = getBridge();
  if (!bridge) return () => {};
  return bridge.onStream((message) => {
    const envelope = AssistantStreamEnvelope.safeParse(message);
    if (envelope.success) listener(envelope.data);
  });
}
