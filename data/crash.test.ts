import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, test } from "vitest";
import { readStoredFile } from "./base/files.ts";
import { openStoreDatabase } from "./base/open.ts";
import type { Holds, Said } from "./testing/crash-writer.ts";
import { MIGRATIONS_DIR, testFolder } from "./testing/store.ts";

/** Ends a writer without warning, a moment after it said so many things, and returns all that it said. */
async function killedWriter(folder: string, things: number) {
  const writer = spawn(process.execPath, [join(import.meta.dirname, "testing/crash-writer.ts"), folder], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const said: Said[] = [];
  for await (const line of createInterface(writer.stdout)) {
    said.push(JSON.parse(line));
    if (said.length === things) setTimeout(() => writer.kill("SIGKILL"), Math.random() * 40);
  }
  return said;
}

/** What each project holds after the kill; fails when the store is not whole. */
function readWholeStore(folder: string) {
  const db = openStoreDatabase(join(folder, "store"), MIGRATIONS_DIR);
  try {
    expect(db.prepare("PRAGMA integrity_check").all()).toEqual([{ integrity_check: "ok" }]);
    expect(db.prepare("PRAGMA foreign_key_check").all()).toEqual([]);
    for (const { sha256 } of db.prepare("SELECT sha256 FROM file_object").all()) readStoredFile(db, String(sha256));
    const chunks = db.prepare("SELECT seq AS rowid FROM document_chunk ORDER BY seq").all();
    for (const table of ["chunk_search_exact", "chunk_search_fold"]) {
      db.exec(`INSERT INTO ${table} (${table}) VALUES ('integrity-check')`);
      expect(db.prepare(`SELECT rowid FROM ${table} ORDER BY rowid`).all()).toEqual(chunks);
    }
    const projects = db.prepare(
      `SELECT project.id, revision, json_array_length(model_json, '$.questions') AS questions, document.sha256 AS file,
              (SELECT count(*) FROM document_chunk WHERE document_id = document.id) AS chunks,
              (SELECT count(*) FROM audit_trail WHERE project_id = project.id) AS audited
       FROM project LEFT JOIN artifact ON artifact.project_id = project.id
       LEFT JOIN artifact_version ON artifact_id = artifact.id LEFT JOIN document ON document.project_id = project.id`,
    );
    return new Map(
      projects.all().map(({ id, questions, audited, ...holds }) => {
        expect([questions, audited]).toEqual([holds.revision, 1 + Number(holds.revision)]);
        return [id, holds as Required<Holds>];
      }),
    );
  } finally {
    db.close();
  }
}

async function killAgainAndAgain(folder: string) {
  const acknowledged = new Map<string, Holds>();
  for (let kill = 0; kill < 4; kill += 1) {
    // The first kill may come while the store is still being made, the others anywhere in three rounds of changes.
    const said = await killedWriter(folder, kill === 0 ? 1 : 2 + Math.floor(Math.random() * 20));
    for (const { stored, holds, removing } of said) {
      if (stored) acknowledged.set(stored, { ...acknowledged.get(stored), ...holds });
      if (removing) acknowledged.delete(removing);
    }

    const found = readWholeStore(folder);
    for (const [project, { file, revision = 0, chunks = 0 }] of acknowledged) {
      const holds = found.get(project)!;
      if (file) expect(holds.file).toBe(file);
      // The next change may have been stored too, just before its writer could say so.
      expect(holds.revision - revision).toBeOneOf([0, 1]);
      expect(holds.chunks - chunks).toBeOneOf([0, 1]);
    }
    // All removals but the last were acknowledged before the kill.
    for (const { removed } of said) if (removed) expect(found.has(removed)).toBe(false);

    const note = join(folder, "note");
    if (existsSync(note)) expect(new Set(readFileSync(note, "utf8")).size).toBe(1);
  }
}

test("a writer that is killed at any moment loses nothing that the store had acknowledged", async () => {
  await Promise.all(Array.from({ length: 8 }, () => killAgainAndAgain(testFolder())));
});
