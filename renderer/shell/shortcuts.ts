/** The names of the two shortcuts, as the keyboards of each system have them. */
import type { Platform } from "#core/app/session.ts";

export const assistantShortcutLabel = (platform: Platform) => (platform === "darwin" ? "⌘J" : "Ctrl J");

/** Starts the AI work that a setup describes. */
export const runShortcutLabel = (platform: Platform) => (platform === "darwin" ? "⌘Enter" : "Ctrl Enter");
