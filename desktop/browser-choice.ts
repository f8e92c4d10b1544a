/** Which of the computer's browsers draws the window: one that cannot gives way to the next. */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { BrowserError } from "./browser-error.ts";
import { findBrowsers } from "./find-browser.ts";

/** Of several failures, the one is told that says best what to do. The other reasons hold for every browser alike. */
const OWN_FAULTS: BrowserError["reason"][] = ["old", "blocked", "policy", "silent", "ended"];

/** Throws a `BrowserError` when there is none to try. `preferred` is a path that the user set: then it is the only one. */
export function BrowserChoice(profile: string, preferred?: string, env = process.env) {
  const note = join(profile, "served-by");
  let served: string | undefined;
  try {
    served = readFileSync(note, "utf8");
  } catch {
    // No window was opened yet.
  }
  const candidates = findBrowsers(preferred, env, served);
  const failures: BrowserError[] = [];

  function next() {
    for (let found = candidates.next(); !found.done; found = candidates.next()) {
      if (typeof found.value === "string") return found.value;
      failures.push(found.value);
    }
    const rank = ({ reason }: BrowserError) => OWN_FAULTS.indexOf(reason);
    throw failures.sort((a, b) => rank(a) - rank(b))[0];
  }
  let executable = next();

  return {
    executable: () => executable,
    /** Goes on to the next browser. Throws when none is left, or when another one would fail just so. */
    giveWay(failure: unknown) {
      if (!(failure instanceof BrowserError && OWN_FAULTS.includes(failure.reason))) throw failure;
      failures.push(failure);
      executable = next();
    },
    /** The next start begins with this one, and does not wait for those again that failed. */
    keep() {
      try {
        if (served !== executable) writeFileSync(note, executable);
      } catch {
        // Only time is lost.
      }
    },
  };
}
