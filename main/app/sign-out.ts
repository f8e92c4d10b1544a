import { setTimeout as wait } from "node:timers/promises";
import { CHANGE_TOPICS } from "#core/base/channels.ts";
import { CodedError } from "#core/base/coded-error.ts";
import type { AppCore } from "../host/app-core.ts";
import { type SignOutFileOps, succeeds, wipeLocalData, writeSignOutMarker } from "../host/wipe.ts";

/** Stops one kind of work for good before the store closes. */
export type SignOutHook = () => unknown;

/** Time for the interface to say that the application is about to start again. */
const RELAUNCH_MS = 3000;

/**
 * Ends all work, wipes this machine's data and goes on with an empty store. Until the marker is written nothing is lost
 * and nothing more happens when it fails; from then on a failure starts the application again, which ends the wipe.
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
  const { ok, storeGone } = wipeLocalData(core.paths, core.secrets, fileOps);
  const steps = [
    ok,
    succeeds(server.clear),
    storeGone && succeeds(core.store.reopen),
    ...CHANGE_TOPICS.map((topic) => succeeds(() => core.emit(topic))),
  ];
  if (steps.every(Boolean)) return;
  startAgain();
  throw incomplete;
}
