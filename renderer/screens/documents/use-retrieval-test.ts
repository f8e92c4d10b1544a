/** The teacher's trial question, and its result kept up to date while documents are imported, cut and marked. */
import { useRef, useState } from "react";
import { isBlank } from "#core/base/plain-text.ts";
import type { CommandOutput } from "#core/commands.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useChangedTopics } from "../../shell/use-changed-topics.ts";
import { errorMessage } from "../../texts/error-messages.ts";

export type TrialResult = CommandOutput<"tryRetrieve"> & { query: string };

export function useRetrievalTest(projectId: string) {
  const [shown, setShown] = useState<{ busy: boolean; result?: TrialResult; error?: string }>({ busy: false });
  /** Only the newest request may answer. It is outdated when documents changed while it was on its way. */
  const newest = useRef<{ query: string; inFlight: boolean; isOutdated: boolean }>(undefined);

  async function run(query: string, busy: boolean) {
    const request = { query, inFlight: true, isOutdated: false };
    newest.current = request;
    setShown(({ result }) => ({ busy, result }));
    const reply = await callCommand("tryRetrieve", { projectId, query });
    if (newest.current !== request) return;
    request.inFlight = false;
    setShown(
      reply.ok
        ? { busy: false, result: { ...reply.data, query } }
        : { busy: false, error: errorMessage(reply.code, reply) },
    );
    if (request.isOutdated) run(query, false);
  }

  useChangedTopics(["documents"], () => {
    const request = newest.current;
    if (request?.inFlight) request.isOutdated = true;
    else if (request) run(request.query, false);
  });

  return {
    ...shown,
    submit(question: string) {
      if (!isBlank(question)) run(question, true);
    },
  };
}
