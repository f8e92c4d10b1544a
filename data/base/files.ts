/**
 * Files kept by their content: each lies once in the store folder, named by the SHA-256 of its bytes, and lives as long
 * as a project refers to it. To let go of files: in one transaction delete the references and call
 * `collectUnreferencedFiles`; after its commit call `unlinkStoredFiles` with the result and ignore its failures.
 */
import { createHash, hash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, unlinkSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { DatabaseSync } from "node:sqlite";
import { setImmediate as nextTurn } from "node:timers/promises";
import { Sha256Hex } from "#core/base/values.ts";
import { count, integer, type Row, sql, text, transaction } from "./database.ts";
import { removeTreeQuietly, renameWithRetry, tempPathFor, writeFileSynced } from "./disk.ts";
import { FileCorruptError, FileMissingError } from "./errors.ts";
import { accepts, checkFields, matches } from "./input.ts";
import { checkProjectWritable } from "./project-access.ts";
import { toIsoTimestamp } from "./stored-text.ts";
import { FILES_DIR } from "./wholeness.ts";

export type FileObject = { sha256: string; ext: string; bytes: number; createdAt: string };

const FILE_REF_KINDS = ["render", "source"] as const;

/** `owner` says what the project needs the file for: a document's id, for example. */
type FileRef = { projectId: string; kind: (typeof FILE_REF_KINDS)[number]; ownerId: string; sha256: string };

const toFileObject = (row: Row): FileObject => ({
  sha256: text(row.sha256),
  ext: text(row.ext),
  bytes: integer(row.bytes),
  createdAt: text(row.created_at),
});

const pathOf = (db: DatabaseSync, { sha256, ext }: Pick<FileObject, "sha256" | "ext">) =>
  join(dirname(db.location() ?? ""), FILES_DIR, sha256.slice(0, 2), `${sha256}.${ext}`);

function checkContent(path: string, sha256: string) {
  const content = readFileSync(path);
  if (hash("sha256", content) !== sha256) throw new FileCorruptError(sha256);
  return content;
}

const HASH_SLICE_BYTES = 1024 * 1024;

/** A slice in each turn of the event loop. Handing the file to another thread would copy it, which holds the loop too. */
export async function hashLargeFile(content: Uint8Array) {
  const digest = createHash("sha256");
  for (let at = 0; at < content.length; at += HASH_SLICE_BYTES) {
    if (at > 0) await nextTurn();
    digest.update(content.subarray(at, at + HASH_SLICE_BYTES));
  }
  return digest.digest("hex");
}

async function checkLargeContent(path: string, sha256: string) {
  const content = await readFile(path);
  if ((await hashLargeFile(content)) !== sha256) throw new FileCorruptError(sha256);
  return content;
}

const checkNewFile = (content: Uint8Array, ext: string) =>
  checkFields({ ext: matches(/^[a-z0-9]{1,10}$/, ext), content: content instanceof Uint8Array });

const placeFor = (db: DatabaseSync, sha256: string, ext: string) =>
  pathOf(db, findFileObject(db, sha256) ?? { sha256, ext });

/** `written` is false when the store already had the file; it then keeps the extension it was first stored with. */
export function putFile(db: DatabaseSync, content: Uint8Array, ext: string, at: Date) {
  checkNewFile(content, ext);
  const createdAt = toIsoTimestamp(at);
  const sha256 = hash("sha256", content);
  const path = placeFor(db, sha256, ext);
  const written = !existsSync(path);
  if (written) writeVerified(path, content, sha256);
  else checkContent(path, sha256);
  return recordFile(db, { sha256, ext, bytes: content.length, createdAt }, written ? path : null);
}

/** As `putFile`, but the window is answered meanwhile; so it cannot be part of a transaction. */
export async function putLargeFile(db: DatabaseSync, content: Uint8Array, ext: string, at: Date) {
  checkNewFile(content, ext);
  const file = { sha256: await hashLargeFile(content), ext, bytes: content.length, createdAt: toIsoTimestamp(at) };
  const path = placeFor(db, file.sha256, ext);
  if (existsSync(path)) await checkLargeContent(path, file.sha256);
  // Asked again: the last project that had the file may have been deleted during the check.
  if (existsSync(path)) return recordFile(db, file, null);
  mkdirSync(dirname(path), { recursive: true });
  const temporary = tempPathFor(path);
  try {
    await writeFile(temporary, content, { flush: true });
    await checkLargeContent(temporary, file.sha256);
    // Another import of the same file may have been quicker.
    if (existsSync(path)) return recordFile(db, file, null);
    renameWithRetry(temporary, path);
    return recordFile(db, file, path);
  } finally {
    removeTreeQuietly(temporary);
  }
}

/** A file that was written for this row goes when the row cannot be stored. */
function recordFile(db: DatabaseSync, { sha256, ext, bytes, createdAt }: FileObject, writtenTo: string | null) {
  try {
    sql(db, "INSERT INTO file_object (sha256, ext, bytes, created_at) VALUES (?, ?, ?, ?) ON CONFLICT DO NOTHING").run(
      sha256,
      ext,
      bytes,
      createdAt,
    );
  } catch (error) {
    if (writtenTo) removeTreeQuietly(writtenTo);
    throw error;
  }
  return { ...findFileObjectOrThrow(db, sha256), written: writtenTo !== null };
}

/** The file appears under its name only after its bytes were read back from the disk and found right. */
function writeVerified(path: string, content: Uint8Array, sha256: string) {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = tempPathFor(path);
  try {
    writeFileSynced(temporary, content);
    checkContent(temporary, sha256);
    renameWithRetry(temporary, path);
  } catch (error) {
    removeTreeQuietly(temporary);
    throw error;
  }
}

export function findFileObject(db: DatabaseSync, sha256: string) {
  const row = sql(db, "SELECT * FROM file_object WHERE sha256 = ?").get(sha256);
  return row ? toFileObject(row) : null;
}

function findFileObjectOrThrow(db: DatabaseSync, sha256: string) {
  const file = findFileObject(db, sha256);
  if (!file) throw new FileMissingError(sha256);
  return file;
}

/** The bytes, certain to be those that were stored. */
export function readStoredFile(db: DatabaseSync, sha256: string) {
  const path = pathOf(db, findFileObjectOrThrow(db, sha256));
  try {
    return checkContent(path, sha256);
  } catch (error) {
    throw readFailure(error, sha256);
  }
}

/** The same, and the window is answered meanwhile. */
export const readLargeFile = async (db: DatabaseSync, sha256: string) =>
  checkLargeContent(pathOf(db, findFileObjectOrThrow(db, sha256)), sha256).catch((error) => {
    throw readFailure(error, sha256);
  });

const readFailure = (error: unknown, sha256: string) =>
  (error as NodeJS.ErrnoException).code === "ENOENT" ? new FileMissingError(sha256) : error;

/** Returns false when the project already referred to the file for the same purpose. */
export function addFileRef(db: DatabaseSync, { projectId, kind, ownerId, sha256 }: FileRef, at: Date) {
  checkFields({ kind: FILE_REF_KINDS.includes(kind), ownerId: matches(/^[A-Za-z0-9._:-]{1,100}$/, ownerId) });
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    checkProjectWritable(db, projectId, { writable: false });
    if (!accepts(Sha256Hex, sha256)) throw new FileMissingError(sha256);
    findFileObjectOrThrow(db, sha256);
    const { changes } = sql(
      db,
      `INSERT INTO file_ref (project_id, kind, owner_id, sha256, created_at) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT DO NOTHING`,
    ).run(projectId, kind, ownerId, sha256, time);
    return changes === 1;
  });
}

/** Deletes the rows of those files that no project refers to any more, and returns them. */
export function collectUnreferencedFiles(db: DatabaseSync, hashes: readonly string[]) {
  return [...new Set(hashes)]
    .sort()
    .flatMap((sha256) =>
      sql(
        db,
        `DELETE FROM file_object WHERE sha256 = ?1 AND NOT EXISTS (SELECT 1 FROM file_ref WHERE sha256 = ?1) RETURNING *`,
      ).all(sha256),
    )
    .map(toFileObject);
}

/** Returns how many it deleted; one that is already gone does not count. */
export function unlinkStoredFiles(db: DatabaseSync, files: readonly FileObject[]) {
  // Until the deletion of its row is on the disk too, a power cut would bring back the row of a file that is gone.
  if (files.length > 0) db.exec("PRAGMA wal_checkpoint");
  return files.filter((file) => {
    try {
      unlinkSync(pathOf(db, file));
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return false;
      throw error;
    }
  }).length;
}

/** How many different files the teacher has exported, over all projects. */
export const countRenderFiles = (db: DatabaseSync) =>
  count(db, "SELECT count(DISTINCT sha256) FROM file_ref WHERE kind = 'render'");
