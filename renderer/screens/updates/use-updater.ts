import { useState } from "react";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { errorMessage } from "../../texts/error-messages.ts";

/** The updater as the main process tells of it, and the steps that only the teacher starts. */
export function useUpdater() {
  const { data: state, reload } = useCommandQuery("getUpdateState", {}, { domains: ["update"] });
  const [failure, setFailure] = useState<string | null>(null);

  async function run(step: "checkForUpdate" | "downloadUpdate" | "installUpdate") {
    setFailure(null);
    const reply = await callCommand(step, {});
    if (!reply.ok) setFailure(errorMessage(reply.code, reply));
    reload();
  }
  return { state, failure, run };
}
