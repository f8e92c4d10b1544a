/**
 * A browser keeps what was typed in places that no page can clear: its sessions, its history, the logs of its storage.
 * Only removing the whole profile is sure, and that has to wait until no browser runs on it. A mark in the folder says
 * that it is owed, and outlasts a crash.
 */
import { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const MARK = "discarded";

/** The profile is emptied when its browser ends, and at the latest before the next one starts. */
export function discardProfile(profile: string) {
  if (existsSync(profile)) writeFileSync(join(profile, MARK), "");
}

/** To be called while no browser runs on the profile. */
export function emptyDiscardedProfile(profile: string) {
  if (!existsSync(join(profile, MARK))) return;
  // On Windows the helpers of a browser hold its files for a moment after it has ended.
  const remove = (name: string) => rmSync(join(profile, name), { recursive: true, force: true, maxRetries: 10 });
  try {
    for (const name of readdirSync(profile)) if (name !== MARK) remove(name);
    remove(MARK);
  } catch {
    // The mark is still there, and with it the next try.
  }
}
