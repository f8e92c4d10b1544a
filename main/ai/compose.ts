/** How the access to the AI, and later the runner of jobs, join the application. */
import { JOB_KINDS } from "#core/ai/job-kinds.ts";
import { backendUrl } from "../host/addresses.ts";
import type { AppCore } from "../host/app-core.ts";
import { BackendClient } from "./backend/client.ts";
import { AiClient, accountToken, usesLocalAi } from "./client.ts";
import { Connectivity } from "./connectivity.ts";
import { JobKit, type JobKitNeeds } from "./job-kit.ts";
import type { LocalToolRunner } from "./local/run-tool.ts";
import { ServerState } from "./server-state.ts";
import { usageCommands } from "./usage-commands.ts";

export function composeAi({ core, run }: { core: AppCore; run?: LocalToolRunner }) {
  const { emit, clock, diag } = core;
  const token = () => accountToken(core);
  const backend = BackendClient({ baseUrl: backendUrl(core.env).url, fetchImpl: core.fetchImpl });
  const client = AiClient(backend, () => core.machineSettings().aiSource, { diag, run });

  // A machine without an account does not make itself known to the backend, not even by a probe.
  const monitor = Connectivity({ health: async () => token() !== null && client.health(), emit, clock });
  /** To the services, online is whether AI work can reach its source. */
  const connectivity: Connectivity = {
    ...monitor,
    online: () => usesLocalAi(core) || (token() !== null && monitor.online()),
  };

  // The prompt versions of a borrowed backend must not outlast the run: they are the key to its answers in the cache.
  const appStateFile = core.borrowedAccount ? null : core.paths.appStateFile;
  const server = ServerState({ client, token, appStateFile, emit, clock, connectivity });
  connectivity.onOnline(server.refresh);

  return {
    client,
    connectivity,
    server,
    commands: [usageCommands({ server })],
    start() {
      connectivity.start();
      server.refresh();
    },
    stop: connectivity.stop,
  };
}

export function composeJobs(needs: JobKitNeeds & { connectivity: Connectivity }) {
  const kit = JobKit(needs);
  needs.connectivity.onOnline(kit.backfillCosts);
  return {
    kit,
    start() {
      kit.markInterrupted(JOB_KINDS);
      kit.backfillCosts();
    },
    beforeSignOut: kit.stopAll,
    stop: kit.stopAll,
  };
}
