/** Tells the interface that a document has changed. */
import type { AppCore } from "../host/app-core.ts";

export function emitDocuments(core: Pick<AppCore, "emit">) {
  try {
    core.emit("documents");
  } catch {
    // The change is stored; a window that missed it reads it when it next asks.
  }
}
