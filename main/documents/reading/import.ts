/** Brings a file of the teacher into a project. From then on the store's copy is the document, and waits to be read. */
import { randomUUID } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { basename, parse } from "node:path";
import type { DatabaseSync } from "node:sqlite";
import { CodedError } from "#core/base/coded-error.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { PROJECT_NAME_MAX } from "#core/base/text.ts";
import { DOCUMENT_NAME_MAX, DOCUMENT_SIZE_CAPS } from "#core/documents/vocabulary.ts";
import { transaction } from "#data/base/database.ts";
import {
  addFileRef,
  collectUnreferencedFiles,
  hashLargeFile,
  putLargeFile,
  unlinkStoredFiles,
} from "#data/base/files.ts";
import { findDocumentByHash, insertDocument } from "#data/documents/records.ts";
import { findProject } from "#data/projects/records.ts";
import type { AppCore } from "../../host/app-core.ts";
import type { WorkerPool } from "../engine/worker-pool.ts";

/** Old Word and PowerPoint files can be picked, so that the teacher is told why they are not read. */
export const sourceFileFilter = {
  filterName: "Tài liệu",
  extensions: ["pdf", "docx", "pptx", "doc", "ppt", "png", "jpg", "jpeg"],
};

const documentName = (path: string) => truncateText(basename(path).normalize("NFC"), DOCUMENT_NAME_MAX) || "tai-lieu";

export const projectNameFromFile = (path: string) =>
  truncateText(parse(path).name.normalize("NFC").trim(), PROJECT_NAME_MAX) || "Dự án mới";

export function findActiveProject(db: DatabaseSync, projectId: string) {
  const project = findProject(db, projectId);
  if (!project) throw new CodedError("PROJECT_NOT_FOUND");
  if (project.status === "archived") throw new CodedError("PROJECT_ARCHIVED");
  return project;
}

async function readSourceFile(path: string, maxBytes: number) {
  const unreadable = () => Promise.reject(new CodedError("DOCUMENT_UNREADABLE"));
  const { size } = await stat(path).catch(unreadable);
  if (size > maxBytes) throw new CodedError("DOCUMENT_TOO_LARGE", { count: Math.round(maxBytes / 2 ** 20) });
  return readFile(path).catch(unreadable);
}

function removeUnreferencedFile(db: DatabaseSync, sha256: string) {
  try {
    unlinkStoredFiles(db, collectUnreferencedFiles(db, [sha256]));
  } catch {
    // The failure of the import is the one to tell; the file only takes some space.
  }
}

/** `tree` is what inspection learnt of a PDF's pages, which its first read need not find out again. */
export async function importIntoProject(
  core: AppCore,
  reader: Pick<WorkerPool, "inspect">,
  projectId: string,
  path: string,
) {
  const duplicateOf = (sha256: string) => {
    const document = findDocumentByHash(core.store.db(), projectId, sha256);
    return document && { outcome: "duplicate" as const, documentId: document.id, tree: undefined };
  };
  const { level } = findActiveProject(core.store.db(), projectId);
  const bytes = await readSourceFile(path, DOCUMENT_SIZE_CAPS[level]);
  const sha256 = await hashLargeFile(bytes);
  const known = duplicateOf(sha256);
  if (known) return known;
  const { kind, ext, pages, tree } = await reader.inspect(bytes);

  const [db, at, id] = [core.store.db(), core.clock(), randomUUID()];
  await putLargeFile(db, bytes, ext, at);
  try {
    return transaction(db, () => {
      // Inspecting and storing took their time, in which the project may have gone or got the same file.
      findActiveProject(db, projectId);
      const duplicate = duplicateOf(sha256);
      if (duplicate) return duplicate;
      insertDocument(
        db,
        { id, projectId, sha256, name: documentName(path), bytes: bytes.length, kind, pageCount: pages },
        at,
      );
      addFileRef(db, { projectId, kind: "source", ownerId: id, sha256 }, at);
      return { outcome: "imported" as const, documentId: id, tree };
    });
  } catch (error) {
    removeUnreferencedFile(db, sha256);
    throw error;
  }
}
