/*
 * Checks stored files against both places where they live: a row in the database and a file in the
 * "files" folder beside it. The tests reach behind the store's functions, changing or deleting
 * files and rows directly, to see how the two sides are brought together again. Small and large
 * files go through separate functions but are held to the same rules. The last test follows the
 * order of a removal: references go first, then the rows, then the files on the disk.
 */
import { readdirSync, unlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import { insertProject } from "../projects/records.ts";
import { testStore } from "../testing/store.ts";
import { transaction } from "./database.ts";
import { FileCorruptError, FileMissingError } from "./errors.ts";
import {
  addFileRef,
  collectUnreferencedFiles,
  countRenderFiles,
  findFileObject,
  putFile,
  putLargeFile,
  readLargeFile,
  readStoredFile,
  unlinkStoredFiles,
} from "./files.ts";

const at = new Date("2026-01-05T07:08:09.500Z");
/**
 * Ten bytes in UTF-8, not eight, because "ộ" takes three.
 */
const bytes = Buffer.from("nội dung");

/**
 * Lists what is really on the disk, whatever the rows say. The recursive listing also names the
 * subfolders, which the filter drops.
 */
function filesOnDisk(db: DatabaseSync) {
  const folder = join(dirname(db.location()!), "files");
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
}

test("equal bytes are stored once, under the extension they came with first", () => {
  const db = testStore();
  const file = putFile(db, bytes, "pdf", at);
  expect(file).toMatchObject({ ext: "pdf", bytes: 10, written: true });
  // The same content as another kind of array and with another extension still gives the first
  // record, "pdf" included.
  expect(putFile(db, new Uint8Array(bytes), "json", at)).toEqual({ ...file, written: false });
  // The first two characters of the hash name the subfolder.
  expect(filesOnDisk(db)).toEqual([
    join(dirname(db.location()!), "files", file.sha256.slice(0, 2), `${file.sha256}.pdf`),
  ]);
  expect(readStoredFile(db, file.sha256)).toEqual(bytes);
  // The cast gets a string past the compiler, so the check at run time is what refuses it. Both
  // faults are named at once.
  expect(() => putFile(db, "text" as never, "P", at)).toThrow("invalid input: ext, content");
});

test("a file whose row was undone is taken up again", () => {
  const db = testStore();
  expect(() =>
    transaction(db, () => {
      // The rollback undoes the row but not the file, so the next putFile finds the bytes in place
      // and has nothing to write.
      putFile(db, bytes, "pdf", at);
      throw new Error("undone");
    }),
  ).toThrow("undone");
  expect(filesOnDisk(db)).toHaveLength(1);
  expect(putFile(db, bytes, "pdf", at).written).toBe(false);
});

test("damaged and lost files are told apart, and only lost ones are written anew", () => {
  const db = testStore();
  const { sha256 } = putFile(db, bytes, "pdf", at);
  const [path] = filesOnDisk(db);
  // The row still holds the old hash, which the new content no longer matches.
  writeFileSync(path!, "changed");
  expect(() => readStoredFile(db, sha256)).toThrow(FileCorruptError);
  expect(() => putFile(db, bytes, "pdf", at)).toThrow(FileCorruptError);
  // Now the row stands without its file, which putFile repairs by writing the bytes again.
  unlinkSync(path!);
  expect(() => readStoredFile(db, sha256)).toThrow(FileMissingError);
  expect(() => readStoredFile(db, "0".repeat(64))).toThrow(FileMissingError);
  expect(putFile(db, bytes, "pdf", at).written).toBe(true);
  expect(readStoredFile(db, sha256)).toEqual(bytes);
});

test("a large file is stored once when it comes twice at a time, and is checked like any other", async () => {
  const db = testStore();
  // Hides the short `bytes` above with 2.5 million bytes.
  const bytes = Buffer.alloc(2_500_000, "nội dung");
  // Both calls are under way together, yet only one may report that it wrote, and no second or
  // temporary file may be left behind.
  const both = await Promise.all([putLargeFile(db, bytes, "pdf", at), putLargeFile(db, bytes, "pdf", at)]);
  const [{ sha256 }] = both;
  const [path, ...others] = filesOnDisk(db);
  expect([both.filter(({ written }) => written).length, others]).toEqual([1, []]);
  // The two ways of reading must agree on the same file.
  expect((await readLargeFile(db, sha256)).equals(readStoredFile(db, sha256))).toBe(true);
  writeFileSync(path!, "changed");
  await expect(readLargeFile(db, sha256)).rejects.toThrow(FileCorruptError);
  await expect(putLargeFile(db, bytes, "pdf", at)).rejects.toThrow(FileCorruptError);
  unlinkSync(path!);
  await expect(readLargeFile(db, sha256)).rejects.toThrow(FileMissingError);
});

test("a file lives until its last reference is gone", () => {
  const db = testStore();
  const actor = { at, profiles: ["GVPT" as const] };
  const { id } = insertProject(db, { level: "k12", name: "Toán" }, actor);
  const { sha256 } = putFile(db, bytes, "pdf", at);
  // Gets no reference at any point, unlike the first file.
  const lost = putFile(db, Buffer.from("lost"), "pdf", at);
  const reference = { projectId: id, kind: "render" as const, ownerId: "exam:1", sha256 };

  // Adding the same reference again answers false and adds nothing, so the count stays at 1.
  expect([addFileRef(db, reference, at), addFileRef(db, reference, at)]).toEqual([true, false]);
  expect(countRenderFiles(db)).toBe(1);
  const bad = { ...reference, kind: "preview" as never, ownerId: "a b" };
  expect(() => addFileRef(db, bad, at)).toThrow("invalid input: kind, ownerId");
  expect(() => addFileRef(db, { ...reference, projectId: "none" }, at)).toThrow("project none not found");
  expect(() => addFileRef(db, { ...reference, sha256: "0".repeat(64) }, at)).toThrow(FileMissingError);

  // The reference still holds the file, however often its hash is named.
  expect(collectUnreferencedFiles(db, [sha256, sha256])).toEqual([]);
  db.exec("DELETE FROM file_ref");
  // The hash that is named twice is collected once, which makes two files in all.
  const collected = collectUnreferencedFiles(db, [sha256, lost.sha256, sha256]);
  expect(collected).toHaveLength(2);
  // Collecting removes the rows only; the files stay on the disk until unlinkStoredFiles takes the
  // collected list.
  expect(findFileObject(db, sha256)).toBeNull();

  // With this file already gone, unlinkStoredFiles counts just the one it removed and does not
  // fail over the other.
  unlinkSync(filesOnDisk(db).find((path) => path.includes(lost.sha256))!);
  expect(unlinkStoredFiles(db, collected)).toBe(1);
  expect(filesOnDisk(db)).toEqual([]);
});
