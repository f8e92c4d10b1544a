import { useState } from "react";
import type { GateViolation } from "#core/exam/gates.ts";
import type { ExamView } from "#core/exam/view.ts";
import { savesOf } from "../../artifact/saves.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";

/** Confirms a warning about a question as it reads now; one at a time. */
export function useAcknowledge({ artifact, version, fingerprints }: ExamView) {
  const { busy, error, run } = useCommandAction();
  const [lastKey, setLastKey] = useState<string | null>(null);

  /** Answers whether it was stored. */
  async function acknowledge({ key, questionId }: GateViolation) {
    const fingerprint = questionId && fingerprints[questionId];
    if (!fingerprint) return false;
    const reply = await run(() => {
      setLastKey(key);
      return savesOf(artifact).send(version, ({ artifactId, versionId }) =>
        callCommand("ackWarning", { artifactId, versionId, key, fingerprint }),
      );
    });
    return reply?.ok === true;
  }

  return { acknowledge, busyKey: busy ? lastKey : null, error };
}
