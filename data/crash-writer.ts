/** Changes a store until it is killed, and says each change as soon as the store has acknowledged it. */
import { randomBytes } from "node:crypto";
import { writeSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomic } from "./disk.ts";
import { addFileRef, putFile } from "./files.ts";
import { migrationsDirBeside } from "./migrations.ts";
import { openStoreDatabase } from "./open.ts";
import { removeProject } from "./project-removal.ts";
import { insertProject } from "./projects.ts";

/** Ids of projects; `removing` is said before the removal begins. */
export type Said = { stored?: string; file?: string; removing?: string; removed?: string };

const say = (what: Said) => writeSync(1, `${JSON.stringify(what)}\n`);

const folder = process.argv[2]!;
say({});
const db = openStoreDatabase(join(folder, "store"), migrationsDirBeside(import.meta.filename));
const projects: string[] = [];
for (let round = 0; ; round += 1) {
  const at = new Date();
  const actor = { at, profiles: ["GVPT" as const] };
  const { id } = insertProject(db, { level: "k12", name: "Toán" }, actor);
  const { sha256 } = putFile(db, randomBytes(100_000), "pdf", at);
  addFileRef(db, { projectId: id, kind: "source", ownerId: "file", sha256 }, at);
  say({ stored: id, file: sha256 });
  const oldest = projects.push(id) > 2 && projects.shift();
  if (oldest) {
    say({ removing: oldest });
    removeProject(db, oldest, actor);
    say({ removed: oldest });
  }
  writeFileAtomic(join(folder, "note"), String(round % 10).repeat(100_000));
}
