/** How the list and the viewer change a document: what is busy meanwhile, and what is said afterwards. */
import { useState } from "react";
import type { CommandReply } from "#core/base/errors.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { sourceTexts } from "../../texts/source-texts.ts";

type SourceNotice = { tone: "info" | "error"; text: string };

/** Changes of different targets run side by side: a click that hides something from the AI must never be swallowed. */
export function useSourceChange(reload: () => void) {
  const [busy, setBusy] = useState<readonly string[]>([]);
  const [notice, setNotice] = useState<SourceNotice | null>(null);

  async function change<Data>(target: string, call: Promise<CommandReply<Data>>) {
    setBusy((targets) => [...targets, target]);
    setNotice(null);
    const reply = await call;
    if (!reply.ok) {
      const text = reply.code === "JOB_RUNNING" ? sourceTexts.stillReading : errorMessage(reply.code, reply);
      setNotice({ tone: "error", text });
    }
    setBusy((targets) => targets.filter((each) => each !== target));
    reload();
    return reply;
  }

  return { isBusy: (target: string) => busy.includes(target), notice, setNotice, change };
}
