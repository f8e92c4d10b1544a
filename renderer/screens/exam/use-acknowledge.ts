import { useState } from "react";
import type { GateViolation } from "#core/exam/gates.ts";
import type { ExamView } from "#core/exam/view.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";

/** Confirms a warning about a question as it reads now; one at a time. Whatever comes of it, the exam is read again. */
export function useAcknowledge({ artifact, version, fingerprints }: ExamView, onReload: () => void) {
  const { busy, error, run } = useCommandAction();
  const [lastKey, setLastKey] = useState<string | null>(null);

  /** Answers whether it was stored; null when nothing was sent. */
  async function acknowledge({ key, questionId }: GateViolation) {
    const fingerprint = questionId && fingerprints[questionId];
    if (!fingerprint) return null;
    const reply = await run(() => {
      setLastKey(key);
      return callCommand("ackWarning", { artifactId: artifact.id, versionId: version.id, key, fingerprint });
    });
    if (!reply) return null;
    onReload();
    return reply.ok;
  }

  return { acknowledge, busyKey: busy ? lastKey : null, error };
}
