/** How a screen changes data: one command at a time, with the sentence of the last refusal. */

import { useRef, useState } from "react";
import type { CommandReply } from "#core/base/errors.ts";
import { errorMessage } from "../texts/error-messages.ts";

export type ErrorText = typeof errorMessage;

export function useCommandAction(errorText: ErrorText = errorMessage) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // `busy` is only seen with the next drawing; a second press may come sooner.
  const inFlight = useRef(false);

  /** Answers null, and calls nothing, while the last call is still on its way. */
  async function run<Data>(call: () => Promise<CommandReply<Data>>) {
    if (inFlight.current) return null;
    inFlight.current = true;
    setBusy(true);
    setError(null);
    const reply = await call();
    inFlight.current = false;
    setBusy(false);
    if (!reply.ok) setError(errorText(reply.code, reply));
    return reply;
  }

  return { busy, error, run };
}

/** For a save's reply: whether `edited` is still what was sent. What was typed since is yet to be saved. */
export function useUntouched(edited: unknown) {
  const newest = useRef(edited);
  newest.current = edited;
  return () => newest.current === edited;
}
