/** The one object that the interface page gets from outside, and through it everything that it can do or hear. */

interface Channel {
  ask(channel: string, value: unknown): Promise<unknown>;
  on(channel: string, listener: (value: unknown) => void): () => void;
}

/** Runs in the page before the page's own scripts. It is sent there as text: it may use nothing from around it. */
export function bridge(channel: Channel) {
  const lessora = {
    invoke: (command: string, input: unknown) => channel.ask("lessora:command", { command, input }),
    onChanged: (listener: (topic: unknown) => void) => channel.on("lessora:changed", listener),
    onStream: (listener: (envelope: unknown) => void) => channel.on("lessora:stream", listener),
  };
  Object.defineProperty(globalThis, "lessora", { value: Object.freeze(lessora), enumerable: true });
}
