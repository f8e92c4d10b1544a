/** The folder of the pages that a hidden window is about to print. Nothing in it outlives its print. */
import { join } from "node:path";
import { removeTreeQuietly } from "#data/base/disk.ts";
import type { AppPaths } from "../host/app-paths.ts";

export const printCacheDir = ({ userData }: AppPaths) => join(userData, "cache", "print");

/** Removes what an interrupted export left. */
export const sweepPrintCache = (paths: AppPaths) => removeTreeQuietly(printCacheDir(paths));
