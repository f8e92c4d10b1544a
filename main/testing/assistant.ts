/** The whole assistant, against a development backend of the test's own, with a project to ask in. */
import { onTestFinished, vi } from "vitest";
import type { ChatInput } from "#core/assistant/input.ts";
import type { AssistantStreamEnvelope } from "#core/assistant/stream.ts";
import type { CommandInput, CommandName, CommandOutput } from "#core/commands.ts";
import type { ChatNeeds } from "../assistant/chat/service.ts";
import { composeAssistant } from "../assistant/compose.ts";
import { StandardsPack } from "../exam/standards-pack.ts";
import { dispatchCommand, mergeHandlerTables } from "../host/command-host.ts";
import type { DiagEntry } from "../host/diagnostics.ts";
import { testAi } from "./ai.ts";
import { testLibrary } from "./retrieval.ts";

export const CHAT = "assistant.chat";

/** A twist: the backend's model writes these lines. */
export const writes = (...lines: string[]) => ({ result: () => lines.join("\n") });

/** Every wait is over at once, unless a `sleep` is given. The clock stands still until `clock.now` is moved. */
export async function testAssistant(options: Pick<ChatNeeds, "sleep" | "side"> = {}) {
  const envelopes: AssistantStreamEnvelope[] = [];
  const clock = { now: new Date(2026, 2, 6, 8) };
  const ai = await testAi({ inputs: { emitStream: (envelope) => envelopes.push(envelope), clock: () => clock.now } });
  const { core, backend } = ai;
  const logged: DiagEntry[] = [];
  vi.spyOn(core.diag, "record").mockImplementation((entry) => void logged.push(entry));
  const signOutState = { running: false };
  const standards = StandardsPack({ core });
  const retrieval = { service: async () => library.retrieval };
  const assistant = composeAssistant({ ...ai, standards, retrieval, signOutState, sleep: async () => {}, ...options });
  onTestFinished(async () => void (await assistant.stop()));
  const handlers = mergeHandlerTables(assistant.commands);
  const library = testLibrary(core);
  const { projectId } = library;

  /** Throws the code of a refusal. */
  async function call<Name extends CommandName>(name: Name, input: CommandInput<Name>) {
    const reply = await dispatchCommand(handlers, name, input);
    if (!reply.ok) throw new Error(reply.code);
    return reply.data as CommandOutput<Name>;
  }

  type Message = Partial<CommandInput<"sendMessage">>;
  const send = (message: Message = {}) =>
    call("sendMessage", {
      conversationId: null,
      projectId,
      screen: "project",
      text: "Chào",
      context: [],
      commands: [],
      ...message,
    });

  /** Waits for the end of the conversation's answer; gives it as it is stored, and its events. */
  const answerIn = ({ conversationId }: { conversationId: number }) =>
    vi.waitFor(
      async () => {
        const { messages, liveCallId } = await call("getConversation", { id: conversationId });
        if (liveCallId) throw new Error("still being written");
        const answer = messages.at(-1)!;
        const events = envelopes.filter(({ callId }) => callId === answer.callId).map(({ event }) => event);
        return { ...answer, conversationId, events };
      },
      { timeout: 20_000, interval: 5 },
    );

  return {
    ...{ ...ai, ...assistant, ...library, clock, logged, signOutState, standards, envelopes, call, send, answerIn },
    ask: async (message?: Message) => answerIn(await send(message)),
    /** What the backend was asked, in order. */
    requests: () => backend.received(CHAT).map(({ body }) => body as ChatInput),
  };
}
