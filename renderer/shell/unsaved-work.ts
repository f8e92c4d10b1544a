/** Copies of unsaved work lie in the window's storage, outside the store, under keys that begin alike. */
export const UNSAVED_WORK_PREFIX = "lessora.unsaved.";

/** For a sign-out, which leaves nothing of the teacher's work on the machine. */
export function forgetAllUnsavedWork() {
  for (const key of Object.keys(localStorage)) if (key.startsWith(UNSAVED_WORK_PREFIX)) localStorage.removeItem(key);
}
