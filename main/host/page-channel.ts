/** What crosses between the interface page and the main process. */
import { AssistantStreamEnvelope } from "#core/assistant/stream.ts";
import { CHANGED_CHANNEL, type ChangeTopic, COMMAND_CHANNEL, STREAM_CHANNEL } from "#core/base/channels.ts";
import { dispatchCommand, type HandlerTable } from "./command-host.ts";

/** Answers the page's questions, which are all commands. */
export const answerCommands = (handlers: HandlerTable) => (channel: string, question: unknown) => {
  const { command, input } = ((channel === COMMAND_CHANNEL && question) || {}) as {
    command?: unknown;
    input?: unknown;
  };
  return dispatchCommand(handlers, command, input);
};

/** The main window as far as its page can be spoken to. */
interface PageReceiver {
  send(channel: string, value: unknown): void;
}

/** Always the window of the moment: one that was closed and opened again hears what follows. */
type CurrentWindow = () => PageReceiver | undefined;

/** With no window open, nobody hears it. */
export const sendChange = (window: CurrentWindow) => (topic: ChangeTopic) => window()?.send(CHANGED_CHANNEL, topic);

/** An envelope that the interface could not read is not sent. */
export const sendStreamEvent = (window: CurrentWindow) => (envelope: AssistantStreamEnvelope) => {
  const checked = AssistantStreamEnvelope.safeParse(envelope);
  if (checked.success) window()?.send(STREAM_CHANNEL, checked.data);
};
