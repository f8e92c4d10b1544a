import { StoreDamagedError } from "./errors.ts";

/** By SQLite's result codes; the low byte of an extended code is the plain one. */
const SQLITE_FAILURES: Record<number, DiskFailure> = { 10: "unreadable", 11: "damaged", 13: "full", 26: "damaged" };
/** The shared memory beside the journal could not grow, which is how a full disk shows when the store opens. */
const SQLITE_IOERR_SHMSIZE = 4874;

export type DiskFailure = "full" | "damaged" | "unreadable";

/** What the disk did to the store, when that is what an error or its cause tells. */
export function diskFailure(error: unknown): DiskFailure | undefined {
  if (error instanceof StoreDamagedError) return "damaged";
  if (!(error instanceof Error)) return undefined;
  const { code, errcode = 0 } = error as { code?: string; errcode?: number };
  if (code === "ENOSPC" || code === "EDQUOT" || errcode === SQLITE_IOERR_SHMSIZE) return "full";
  return SQLITE_FAILURES[errcode & 0xff] ?? diskFailure(error.cause);
}
