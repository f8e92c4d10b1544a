/*
 * Turns the interface's update requests into calls on the updater. A step's answer says only that
 * the request was taken; how it ended shows in the state.
 */
import { CodedError } from "#core/base/coded-error.ts";
import { wrapCommands } from "../host/command-host.ts";
import type { UpdateDriver } from "./update-driver.ts";
import type { CurrentUpdate } from "./update-state.ts";

/** A run from the sources has a state, but no updater. */
export function updateCommands({ state, updater }: { state: CurrentUpdate; updater?: UpdateDriver }) {
  const start = (step: Exclude<keyof UpdateDriver, "installOnQuit">) => () => {
    // Reaches the caller as an answer with this code, not as a rejection.
    if (!updater) throw new CodedError("UPDATE_UNAVAILABLE");
    updater[step]();
    return {};
  };
  return wrapCommands({
    getUpdateState: state.snapshot,
    checkForUpdate: start("check"),
    downloadUpdate: start("download"),
    installUpdate: start("install"),
  });
}
