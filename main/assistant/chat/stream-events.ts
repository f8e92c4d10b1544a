/** The way of an answer's events to the interface. */
import { type AssistantStreamEnvelope, AssistantStreamEvent } from "#core/assistant/stream.ts";
import type { AppCore } from "../../host/app-core.ts";

/** An event that breaks the contract is not sent; but the interface waits for a last one, so that is replaced. */
export function forwardStreamEvent(core: Pick<AppCore, "emitStream">, envelope: AssistantStreamEnvelope) {
  const event = AssistantStreamEvent.safeParse(envelope.event).data ?? inPlaceOf(envelope.event);
  try {
    if (event) core.emitStream({ ...envelope, event });
  } catch {
    // The window is gone. The answer is stored all the same.
  }
}

function inPlaceOf(event: AssistantStreamEvent): AssistantStreamEvent | undefined {
  if (event.type !== "done" && event.type !== "stopped" && event.type !== "error") return undefined;
  const billed = event.type === "done" || (event.type === "error" && event.billed);
  return { type: "error", code: "INTERNAL_ERROR", billed };
}
