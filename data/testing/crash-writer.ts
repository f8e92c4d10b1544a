/** Changes a store until it is killed, and says each change as soon as the store has acknowledged it. */
import { randomBytes, randomUUID } from "node:crypto";
import { writeSync } from "node:fs";
import { join } from "node:path";
import { insertArtifact, updateVersionModel } from "../artifact/versions.ts";
import { writeFileAtomic } from "../base/disk.ts";
import { addFileRef, putFile } from "../base/files.ts";
import { migrationsDirBeside } from "../base/migrations.ts";
import { openStoreDatabase } from "../base/open.ts";
import { replaceDocumentChunks } from "../documents/chunks.ts";
import { recordPagePrepFailure } from "../documents/page-preparation.ts";
import { saveDocumentReading } from "../documents/readings.ts";
import { insertDocument } from "../documents/records.ts";
import { removeProject } from "../project-removal.ts";
import { insertProject } from "../projects/records.ts";
import { testBlock, testChunk, testReading } from "./documents.ts";
import { examModel } from "./models.ts";

/** What a project holds: its one file, the revision of its exam, the chunks of its document. */
export type Holds = { file?: string; revision?: number; chunks?: number };

/** Ids of projects; `removing` is said before the removal begins. */
export type Said = { stored?: string; holds?: Holds; removing?: string; removed?: string };

const say = (what: Said) => writeSync(1, `${JSON.stringify(what)}\n`);

const folder = process.argv[2]!;
say({});
const db = openStoreDatabase(join(folder, "store"), migrationsDirBeside(import.meta.dirname));
const projects: string[] = [];
for (let round = 0; ; round += 1) {
  const at = new Date();
  const actor = { at, profiles: ["GVPT" as const] };
  const { id: projectId } = insertProject(db, { level: "k12", name: "Toán" }, actor);

  // An exam has as many questions as its revision says.
  const exam = { projectId, kind: "exam" as const, title: "Đề", model: examModel(), standards: [] };
  const { version } = insertArtifact(db, exam, actor);
  say({ stored: projectId, holds: { revision: 1 } });
  for (const revision of [1, 2]) {
    updateVersionModel(db, { versionId: version.id, revision, model: examModel({ questions: revision + 1 }) }, actor);
    say({ stored: projectId, holds: { revision: revision + 1 } });
  }

  const id = randomUUID();
  const { sha256 } = putFile(db, randomBytes(100_000), "pdf", at);
  addFileRef(db, { projectId, kind: "source", ownerId: id, sha256 }, at);
  insertDocument(db, { id, projectId, sha256, name: "a.pdf", bytes: 100_000, kind: "pdf", pageCount: 1 }, at);
  saveDocumentReading(db, id, testReading({ blocks: [testBlock(id, 1, 1, { text: "Hàm số" })] }), at);
  for (const chunks of [1, 2]) {
    const list = Array.from({ length: chunks }, (_, index) => testChunk(id, index + 1, "Hàm số"));
    const g10 = { chunks, pass: true, violations: 0, blocks: [] };
    replaceDocumentChunks(db, id, { genre: "textbook", genreSource: "detected", chunks: list, g10 }, at);
    say({ stored: projectId, holds: { file: sha256, chunks } });
  }
  // Pages share the files of these records, so that they come and go.
  for (const failure of ["refused", "failed"] as const) recordPagePrepFailure(db, id, [1], failure, at);

  const oldest = projects.push(projectId) > 1 && projects.shift();
  if (oldest) {
    say({ removing: oldest });
    removeProject(db, oldest, actor);
    say({ removed: oldest });
  }
  writeFileAtomic(join(folder, "note"), String(round % 10).repeat(100_000));
}
