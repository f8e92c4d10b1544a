/** A project whose documents are written as lists of blocks, read as the worker reads them, and cut. */
import { randomUUID } from "node:crypto";
import type { DocumentReading } from "#core/documents/reading.ts";
import { saveDocumentReading } from "#data/documents/readings.ts";
import { findDocument, insertDocument } from "#data/documents/records.ts";
import { insertProject } from "#data/projects/records.ts";
import { block, DOCUMENT_ID } from "#worker/testing/pages.ts";
import { DocumentCuts } from "../documents/retrieval/cuts.ts";
import { RetrievalService } from "../documents/retrieval/service.ts";
import { genreFor } from "../documents/structure/genre.ts";
import { auditActor } from "../host/app-core.ts";
import { testCore } from "./core.ts";

export const heading = (text: string, headingLevel = 1) => block(text, { type: "heading", headingLevel });

/** A sentence of about so many characters. */
export const filler = (chars: number, word = "chữ") => `Có ${`${word} `.repeat(chars / (word.length + 1))}.`;

/**
 * The second default uses the first parameter, so the project is made in whichever core was given.
 * A `projectId` that is passed in must already be in that core's store.
 */
export function testLibrary(
  core = testCore(),
  projectId = insertProject(core.store.db(), { level: "k12", name: "Toán" }, auditActor(core, "k12")).id,
) {
  const db = core.store.db();
  const retrieval = RetrievalService({ core });
  let imported = 0;

  function add(given: DocumentReading, name = "tài liệu.docx") {
    const id = randomUUID();
    // Replacing in the JSON text reaches the constant id wherever it stands, also within longer
    // strings. The copy leaves `given` as it was, so one reading can be added twice under
    // different ids.
    const reading: DocumentReading = JSON.parse(JSON.stringify(given).replaceAll(DOCUMENT_ID, id));
    // A UUID without its hyphens has 32 hexadecimal digits; twice that makes the 64 of a SHA-256,
    // different for each document.
    const file = {
      sha256: id.replaceAll("-", "").repeat(2),
      bytes: 1,
      kind: "docx",
      pageCount: reading.pages.length,
    } as const;
    // The counter dates the documents 1 ms, 2 ms and so on after the epoch, so their order is that
    // of the `add` calls, whatever the clock says.
    insertDocument(db, { id, projectId, name, ...file }, new Date(++imported));
    saveDocumentReading(db, id, reading, core.clock());
    const document = findDocument(db, id)!;
    DocumentCuts(core, () => {}).cutDocument(document, genreFor(document, reading));
    // A block with cells is found by the text of its first cell. The first match wins, and a text
    // that no block starts with throws.
    const blockId = (start: string) =>
      reading.blocks.find(({ text, cells }) => (cells?.[0]?.text ?? text).startsWith(start))!.id;
    // Finds a section only by the block that opens it; the start of a later block in the section
    // throws.
    const sectionId = (start: string) => reading.sections.find(({ firstBlock }) => firstBlock === blockId(start))!.id;
    return { id, reading, blockId, sectionId, hide: (targetId: string) => retrieval.setNotForAi(id, targetId, true) };
  }
  return { core, db, retrieval, projectId, add };
}
