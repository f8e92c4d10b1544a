import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, test } from "vitest";
import type { Said } from "./crash-writer.ts";
import { readStoredFile } from "./files.ts";
import { openStoreDatabase } from "./open.ts";
import { MIGRATIONS_DIR, testFolder } from "./test-store.ts";

/** Ends a writer without warning, a moment after it said so many things, and returns all that it said. */
async function killedWriter(folder: string, things: number) {
  const writer = spawn(process.execPath, [join(import.meta.dirname, "crash-writer.ts"), folder], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const said: Said[] = [];
  for await (const line of createInterface(writer.stdout)) {
    said.push(JSON.parse(line));
    if (said.length === things) setTimeout(() => writer.kill("SIGKILL"), Math.random() * 60);
  }
  return said;
}

/** The files of each project, as the store has them after the kill; fails when the store is not whole. */
function readWholeStore(folder: string) {
  const db = openStoreDatabase(join(folder, "store"), MIGRATIONS_DIR);
  try {
    expect(db.prepare("PRAGMA integrity_check").all()).toEqual([{ integrity_check: "ok" }]);
    expect(db.prepare("PRAGMA foreign_key_check").all()).toEqual([]);
    for (const { sha256 } of db.prepare("SELECT sha256 FROM file_object").all()) readStoredFile(db, String(sha256));
    const projects = db.prepare(
      `SELECT project.id, sha256, action FROM project
       LEFT JOIN file_ref ON file_ref.project_id = project.id LEFT JOIN audit_trail ON subject_id = project.id`,
    );
    return new Map(
      projects.all().map(({ id, sha256, action }) => {
        expect(action).toBe("project_create");
        return [id, sha256];
      }),
    );
  } finally {
    db.close();
  }
}

async function killAgainAndAgain(folder: string) {
  const acknowledged = new Map<string, string>();
  for (let kill = 0; kill < 4; kill += 1) {
    // The first kill may come while the store is still being made, the others while it is changed.
    const said = await killedWriter(folder, kill === 0 ? 1 : 2);
    for (const { stored, file, removing } of said) {
      if (stored && file) acknowledged.set(stored, file);
      if (removing) acknowledged.delete(removing);
    }

    const found = readWholeStore(folder);
    for (const [project, file] of acknowledged) expect(found.get(project)).toBe(file);
    // All removals but the last were acknowledged before the kill.
    for (const { removed } of said) if (removed) expect(found.has(removed)).toBe(false);

    const note = join(folder, "note");
    if (existsSync(note)) expect(new Set(readFileSync(note, "utf8")).size).toBe(1);
  }
}

test("a writer that is killed at any moment loses nothing that the store had acknowledged", async () => {
  await Promise.all(Array.from({ length: 8 }, () => killAgainAndAgain(testFolder())));
});
