/** What the application remembers besides its data: where its window was, and what the server last said. */
import { mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import { z } from "zod";
import { writeFileAtomic } from "../base/disk.ts";
import { parseInput } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";

export const WindowPlacement = z.strictObject({
  x: z.int(),
  y: z.int(),
  width: z.int().min(400),
  height: z.int().min(300),
  maximized: z.boolean(),
});
export type WindowPlacement = z.infer<typeof WindowPlacement>;

/** `server` belongs to whoever reads the server's state, and is checked there. */
type AppState = { window: WindowPlacement | null; server: unknown };

const StoredState = z.object({
  window: WindowPlacement.nullable().catch(null),
  server: z.unknown().transform((server) => server ?? null),
});

/** Never fails: what cannot be read is as good as never written. */
export function readAppState(path: string): AppState {
  try {
    return readJson(StoredState, readFileSync(path, "utf8"), { window: null, server: null });
  } catch {
    return { window: null, server: null };
  }
}

/** Changes the given members, keeps the other, and returns both. */
export function writeAppState(path: string, patch: Partial<AppState>): AppState {
  const current = readAppState(path);
  const state: AppState = {
    window:
      patch.window === undefined ? current.window : parseInput(WindowPlacement.nullable(), patch.window, "window"),
    server: patch.server === undefined ? current.server : patch.server,
  };
  mkdirSync(dirname(path), { recursive: true });
  writeFileAtomic(path, `${JSON.stringify(state, null, 2)}\n`);
  return state;
}
