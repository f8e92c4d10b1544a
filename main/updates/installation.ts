/**
 * An installed Lessora is a home folder with a small launcher that never changes:
 *
 *     current                   the name of the version that the launcher starts
 *     next                      the name of a release that is installed, and has not started yet
 *     refused                   the name of one that could not start
 *     versions/1.4.0/node       Node, as its makers built it
 *                    app/       the main process and its threads
 *                    resources/
 *                    licenses/
 *
 * A version's folder is never written to. An update is put beside it and named in `next`. The one step that counts
 * is the renaming of that file: to `current` or to `refused`, see `trial.ts`.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { resourcesPath } from "../host/build-settings.ts";

/** `home` is where the home folder lies in what a release unpacks to; `launcher` is seen from there. */
export const LAYOUTS = {
  win32: { home: "", launcher: "Lessora.exe", node: "node.exe" },
  darwin: { home: "Lessora.app/Contents/Resources", launcher: "../MacOS/Lessora", node: "node" },
  linux: { home: "Lessora", launcher: "lessora", node: "node" },
};
export type System = keyof typeof LAYOUTS;

export function Installation(home: string, system = process.platform as System) {
  const versions = join(home, "versions");
  return {
    launcher: join(home, LAYOUTS[system].launcher),
    currentFile: join(home, "current"),
    nextFile: join(home, "next"),
    refusedFile: join(home, "refused"),
    /** Holds a release until all of it is there. */
    unpacking: join(home, "unpacking"),
    versions,
    version(name: string) {
      const folder = join(versions, name);
      return { folder, node: join(folder, LAYOUTS[system].node), entry: join(folder, "app", "entry.mjs") };
    },
  };
}
export type Installation = ReturnType<typeof Installation>;

/** The version that one of these files names, if it is there. */
export function versionIn(file: string) {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return undefined;
  }
}

/** The store as it was before a version first started. It lies in the store's folder, so that a sign-out takes it too. */
export const storeCopyFile = (storeDir: string, version: string) => join(storeDir, `before-${version}.db`);

/** The one that this process runs from. A run from the sources has none. */
export const installation = resourcesPath ? Installation(join(resourcesPath, "../../..")) : undefined;
