/** Whether the teacher wants to see the estimate before every AI run. Kept with the interface, on this machine only. */
const KEY = "lessora.alwaysEstimate";

export function alwaysEstimate() {
  try {
    return localStorage.getItem(KEY) === "1";
  } catch {
    return false;
  }
}

export function setAlwaysEstimate(on: boolean) {
  try {
    if (on) localStorage.setItem(KEY, "1");
    else localStorage.removeItem(KEY);
  } catch {
    // A browser that stores nothing still runs: the wish holds until the screen is left.
  }
}
