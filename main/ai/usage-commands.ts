/** What the interface asks about the account's use of the AI. */
import { wrapCommands } from "../host/command-host.ts";
import type { ServerState } from "./server-state.ts";

export const usageCommands = ({ server }: { server: ServerState }) =>
  wrapCommands({
    getUsage() {
      const { usage, usageAt, perMessage, lastRefreshFailed } = server.snapshot();
      return { usage, fetchedAt: usageAt, stale: usage !== null && lastRefreshFailed, perMessage };
    },
    refreshServerState: server.refresh,
  });
