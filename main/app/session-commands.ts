/** Who and where the teacher is, and the way out: what the interface asks of the session. */
import type { Session, StoreSummary } from "#core/app/session.ts";
import { countArtifactsSafe } from "#data/artifact/records.ts";
import { countConversations } from "#data/assistant/conversations.ts";
import { countRenderFiles } from "#data/base/files.ts";
import { queryProjects } from "#data/projects/records.ts";
import type { Connectivity } from "../ai/connectivity.ts";
import type { ServerState } from "../ai/server-state.ts";
import type { AppCore } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";
import { type AccountSecret, readSecret } from "../host/secrets.ts";
import { readProfile, saveProfile } from "./profile.ts";
import { runSignOut, type SignOutHook } from "./sign-out.ts";

/** Shared with the commands that start work: they refuse it with "SIGN_OUT_RUNNING" while a sign-out runs. */
export type SignOutState = { running: boolean };

/**
 * Handed on whole to `runSignOut`, which takes from it the core, the server state to clear and the
 * hooks.
 */
interface SessionNeeds {
  core: AppCore;
  connectivity: Pick<Connectivity, "online" | "offlineSince">;
  server: Pick<ServerState, "clear">;
  beforeSignOut: readonly SignOutHook[];
  signOutState: SignOutState;
  accountNotKept?: boolean;
}

function sessionSnapshot({ core, connectivity, accountNotKept }: SessionNeeds): Session {
  // The device token alone decides whether there is an account.
  const signedIn = readSecret(core.secrets, "deviceToken") !== null;
  // Without the token a name or an email gives null, even if its secret is still stored. An empty
  // value gives null too.
  const account = (name: AccountSecret) => (signedIn && readSecret(core.secrets, name)) || null;
  return {
    aiSource: core.machineSettings().aiSource,
    hasAccount: signedIn,
    ...(accountNotKept && { accountNotKept }),
    unitName: null,
    accountName: account("accountName"),
    accountEmail: account("accountEmail"),
    online: connectivity.online(),
    offlineSince: connectivity.offlineSince(),
    platform: core.platform,
    appVersion: core.appVersion,
    glass: core.glass,
    fullScreen: core.shell.isFullScreen(),
    profile: readProfile(core),
  };
}

function storeSummary(core: AppCore): StoreSummary {
  const db = core.store.db();
  // Active and archived projects are queried apart and added up. The number comes from `searched`,
  // not from the rows, so one row per query is enough: 3 active and 2 archived give 5.
  const count = (filters: { aiOff?: boolean }) =>
    queryProjects(db, { ...filters, status: "active", limit: 1 }).searched +
    queryProjects(db, { ...filters, status: "archived", limit: 1 }).searched;
  return {
    projects: count({}),
    artifacts: countArtifactsSafe(db),
    packages: 0,
    exportFiles: countRenderFiles(db),
    conversations: countConversations(db),
    aiOffProjects: count({ aiOff: true }),
  };
}

export function sessionCommands(needs: SessionNeeds) {
  const { core, signOutState } = needs;
  let signingOut: Promise<void> | undefined;

  /** Whoever asks meanwhile gets the outcome of the run that is under way. */
  function signOutOnce() {
    // Set before `runSignOut` is called, because its first hook already runs within that call.
    signOutState.running = true;
    // Cleared on failure as well as success, so that work can start again and a later request
    // begins a new run instead of getting the old rejection.
    signingOut ??= runSignOut(needs).finally(() => {
      signOutState.running = false;
      signingOut = undefined;
    });
    return signingOut;
  }

  return wrapCommands({
    getSession: () => sessionSnapshot(needs),
    saveProfile: (profile) => {
      saveProfile(core, profile);
      // Comes after the save, so that whoever reads the session again on this topic finds the new
      // profile.
      core.emit("session");
      return {};
    },
    signOut: async () => {
      // A failed run rejects here, so `done` is answered only after a complete wipe. The windows
      // are renewed a moment later, which nobody awaits.
      await signOutOnce();
      return { done: true };
    },
    getStoreSummary: () => storeSummary(core),
  });
}
