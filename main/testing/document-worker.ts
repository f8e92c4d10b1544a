/** Worker threads whose every answer, silence and death a test decides. */
import { EventEmitter } from "node:events";
import type { WorkerRequest } from "#worker/messages.ts";

export interface ScriptedThread {
  say(reply: object): void;
  die(): void;
}

/** `script` is called for each request, as soon as the code that posted it has run to its end. */
export function scriptedWorkers(script: (request: WorkerRequest, thread: ScriptedThread) => void) {
  const threads = { started: 0, terminated: 0 };
  function spawn() {
    threads.started += 1;
    const events = new EventEmitter();
    return Object.assign(events, {
      postMessage(request: WorkerRequest) {
        const say = (reply: object) => events.emit("message", { id: request.id, ...reply });
        queueMicrotask(() => script(request, { say, die: () => events.emit("exit") }));
      },
      async terminate() {
        threads.terminated += 1;
        events.emit("exit");
      },
    });
  }
  return { spawn, threads };
}
