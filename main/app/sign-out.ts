import { setTimeout as wait } from "node:timers/promises";
import { CHANGE_TOPICS } from "#core/base/channels.ts";
import { CodedError } from "#core/base/coded-error.ts";
import type { AppCore } from "../host/app-core.ts";
import { type SignOutFileOps, succeeds, wipeLocalData, writeSignOutMarker } from "../host/wipe.ts";

/** Stops one kind of work for good before the store closes. */
export type SignOutHook = () => unknown;

/** Time for the interface to say that the application is about to start again. */
const RELAUNCH_MS = 3000;
/** Time for the answer to reach the window that asked. */
const RENEW_MS = 200;

/** "help" is no change but a request: it would open the welcome on what the window knows of the teacher before. */
const TOPICS = CHANGE_TOPICS.filter((topic) => topic !== "help");

/**
 * Ends all work, wipes this machine's data and goes on with an empty store. It does so in a new window, for a browser
 * keeps what was typed as long as it runs. Until the marker is written nothing is lost and nothing more happens when
 * it fails; from then on a failure starts the application again, which ends the wipe.
 */
export async function runSignOut(needs: {
  core: AppCore;
  server: { clear(): void };
  beforeSignOut: readonly SignOutHook[];
  fileOps?: SignOutFileOps;
  sleep?: (milliseconds: number) => Promise<unknown>;
}) {
  const { core, server, beforeSignOut, fileOps, sleep = wait } = needs;
  const incomplete = new CodedError("SIGN_OUT_INCOMPLETE");
  const startAgain = () => void sleep(RELAUNCH_MS).then(core.shell.relaunch);
  try {
    for (const stopWork of beforeSignOut) await stopWork();
    core.store.close();
  } catch {
    throw incomplete;
  }
  if (!succeeds(() => writeSignOutMarker(core.paths, fileOps))) {
    succeeds(core.store.reopen);
    startAgain();
    throw incomplete;
  }
  const windowsDiscarded = succeeds(core.shell.discardWindowData);
  const { ok, storeGone } = wipeLocalData(core.paths, core.secrets, fileOps);
  const steps = [
    ok,
    windowsDiscarded,
    succeeds(server.clear),
    storeGone && succeeds(core.store.reopen),
    ...TOPICS.map((topic) => succeeds(() => core.emit(topic))),
  ];
  if (steps.every(Boolean)) return void sleep(RENEW_MS).then(core.shell.renewWindows);
  startAgain();
  throw incomplete;
}
