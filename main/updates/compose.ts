/** How updates join the application. The code that fetches and installs one is loaded when it is first needed. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { removeTreeQuietly } from "#data/base/disk.ts";
import { updateFeedUrl } from "../host/addresses.ts";
import type { AppCore } from "../host/app-core.ts";
import { updatePublicKey } from "../host/build-settings.ts";
import { type Installation, installation, storeCopyFile, versionIn } from "./installation.ts";
import type { FeedListener } from "./update-client.ts";
import { updateCommands } from "./update-commands.ts";
import { UpdateDriver } from "./update-driver.ts";
import { type CurrentUpdate, createUpdateState } from "./update-state.ts";

/** By then the first screen has what it needs of the disk. */
const TIDY_AFTER_MS = 5000;

function installedUpdater(core: AppCore, installed: Installation, ui: CurrentUpdate["ui"]) {
  const { appVersion, paths, shell, diag } = core;
  const folder = join(paths.userData, "cache", "updates");
  // Named after the version that makes the attempt: after one that succeeds, nobody looks for it.
  const attemptFile = join(folder, `attempt of ${appVersion}.txt`);

  async function loadUpdateClient(feed: FeedListener) {
    const { UpdateClient } = await import("./update-client.ts");
    const { installRelease } = await import("./install-release.ts");
    const install = (file: string, version: string) =>
      installRelease(installed, file, version).catch((error) => {
        diag.record({ area: "update", step: "install", error });
        throw error;
      });
    const restart = shell.relaunch;
    return UpdateClient({ ...feed, appVersion, publicKey: updatePublicKey, folder, attemptFile, install, restart });
  }

  const unfinished = existsSync(attemptFile);
  const refused = versionIn(installed.refusedFile);
  // Its folder goes soon after the start that tells of it.
  const isNews = refused !== undefined && refused !== appVersion && existsSync(installed.version(refused).folder);
  if (isNews) ui.failed("start");
  const passOver = isNews ? undefined : refused;
  return UpdateDriver({ feedUrl: updateFeedUrl(core.env), ui, load: loadUpdateClient, unfinished, passOver });
}

export function composeUpdates({ core }: { core: AppCore }) {
  const { appVersion, isPackaged } = core;
  const state = createUpdateState({ appVersion, enabled: isPackaged, onChange: () => core.emit("update") });
  const updater = installation && installedUpdater(core, installation, state.ui);

  async function tidy(installed: Installation) {
    const { removeUnusedVersions } = await import("./install-release.ts");
    // Only room is lost, and the next start tries again.
    await removeUnusedVersions(installed, appVersion).catch(() => {});
    // This version's trial is not over yet.
    if (versionIn(installed.currentFile) !== appVersion) return tidySoon();
    // Left by a trial that was cut off at its very end. It holds what the teacher has deleted since.
    removeTreeQuietly(storeCopyFile(core.paths.storeDir, appVersion));
  }
  function tidySoon() {
    if (installation) setTimeout(tidy, TIDY_AFTER_MS, installation).unref();
  }

  return {
    commands: [updateCommands({ state, updater })],
    start: tidySoon,
    installOnQuit: () => updater?.installOnQuit(),
  };
}
