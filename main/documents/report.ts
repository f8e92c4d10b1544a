/** How the work on documents makes itself heard. */
import type { AppCore } from "../host/app-core.ts";

export function emitDocuments(core: Pick<AppCore, "emit">) {
  try {
    core.emit("documents");
  } catch {
    // The change is stored; a window that missed it reads it when it next asks.
  }
}

export const errorName = (error: unknown) => (error instanceof Error ? error.name : "Error");

/** On the console, by ids, numbers and error names: never by any text of a document. */
export const reportFailure = (what: string, ...facts: (string | number)[]) =>
  console.error(`[Lessora] ${what}`, ...facts);
