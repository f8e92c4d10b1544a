/**
 * A window may close, crash or be ended with the program at any key, and no save can be waited for then. So what the
 * teacher has typed is copied into the window's own storage at once, until the store has it or it is discarded.
 */
const PREFIX = "lessora.unsaved.";

/** The copy of one part of an artifact. Null stands for nothing unsaved. */
export const UnsavedCopy = <Work>({ id, projectId }: { id: string; projectId: string }, part: string) =>
  copyAt<Work>(`${PREFIX}${projectId}.${id}.${part}`);

/** The question that is being written to the assistant, which goes along from screen to screen. */
export const unsentQuestion = copyAt<string>(`${PREFIX}assistant`);

function copyAt<Work>(key: string) {
  return {
    read: (): Work | null => JSON.parse(localStorage.getItem(key) ?? "null"),
    write(work: Work | null) {
      try {
        if (work === null) localStorage.removeItem(key);
        else localStorage.setItem(key, JSON.stringify(work));
      } catch {
        // A full storage costs the copy, and must not cost the editor.
      }
    },
  };
}
export type UnsavedCopy<Work> = ReturnType<typeof UnsavedCopy<Work>>;

/** Of a project that is deleted; without one, for a sign-out, of all. */
export function forgetUnsavedWork(projectId = "") {
  for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX + projectId)) localStorage.removeItem(key);
}
