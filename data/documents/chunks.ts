/** The chunks of documents, and the full-text tables in which searches find them. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { Chunk, ChunkUnit } from "#core/documents/chunk.ts";
import { ChunkCheck } from "#core/documents/reading.ts";
import { SEARCH_WEIGHTS } from "#core/documents/retrieval.ts";
import { Genre, GenreSource } from "#core/documents/vocabulary.ts";
import { integer, type Row, real, sql, text, textOrNull, transaction, word, wordOrNull } from "../base/database.ts";
import { checkFields, parseInput } from "../base/input.ts";
import { foldText, toIsoTimestamp } from "../base/stored-text.ts";

/** All chunks of a document, with the genre by which it was cut and the check of the cut. */
export const ChunkCut = z.strictObject({
  genre: Genre,
  genreSource: GenreSource,
  chunks: z.array(Chunk),
  g10: ChunkCheck,
});
export type ChunkCut = z.infer<typeof ChunkCut>;

/** Returns false when the document was removed or is being read: it will be cut again after that. */
export function replaceDocumentChunks(db: DatabaseSync, documentId: string, input: ChunkCut, at: Date) {
  const { genre, genreSource, chunks, g10 } = parseInput(ChunkCut, input, "cut");
  checkFields({ "cut.chunks": chunks.every(({ id }) => id.startsWith(`${documentId}:c`)) });
  const time = toIsoTimestamp(at);
  return transaction(db, () => {
    const document = sql(db, "SELECT project_id, status FROM document WHERE id = ?").get(documentId);
    if (!document || document.status === "reading") return false;
    sql(db, "DELETE FROM document_chunk WHERE document_id = ?").run(documentId);
    insertChunks(db, documentId, text(document.project_id), chunks);
    sql(
      db,
      `UPDATE document SET genre = ?, genre_source = ?, updated_at = ?,
         report_json = CASE WHEN json_valid(report_json) THEN json_set(report_json, '$.g10', json(?)) END
       WHERE id = ?`,
    ).run(genre, genreSource, time, JSON.stringify(g10), documentId);
    return true;
  });
}

/** A trigger deletes the full-text rows of a chunk with the chunk; they are never deleted here. */
function insertChunks(db: DatabaseSync, documentId: string, projectId: string, chunks: readonly Chunk[]) {
  const insertChunk = sql(
    db,
    `INSERT INTO document_chunk
       (id, document_id, section_id, ord, unit, label, path, text, chars, first_page, last_page, block_ids_json,
        positions_json, keywords_json, questions_json, rows_json, enriched_by)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const insertExact = insertSearchRow(db, "chunk_search_exact");
  const insertFolded = insertSearchRow(db, "chunk_search_fold");
  for (const chunk of chunks) {
    const { lastInsertRowid: seq } = insertChunk.run(
      chunk.id,
      documentId,
      chunk.sectionId,
      chunk.order,
      chunk.unit,
      chunk.label,
      chunk.path,
      chunk.text,
      chunk.chars,
      chunk.firstPage,
      chunk.lastPage,
      JSON.stringify(chunk.blockIds),
      JSON.stringify(chunk.positions),
      JSON.stringify(chunk.keywords),
      JSON.stringify(chunk.questions),
      chunk.rows && JSON.stringify(chunk.rows),
      chunk.enrichedBy,
    );
    const texts = [chunk.label ?? "", chunk.path, chunk.keywords.join(" "), chunk.questions.join(" "), "", chunk.text];
    insertExact.run(seq, chunk.id, documentId, projectId, ...texts.map((value) => value.normalize("NFC")));
    insertFolded.run(seq, chunk.id, documentId, projectId, ...texts.map(foldText));
  }
}

/** Nothing fills `section_keywords` yet. */
const insertSearchRow = (db: DatabaseSync, table: "chunk_search_exact" | "chunk_search_fold") =>
  sql(
    db,
    `INSERT INTO ${table}
       (rowid, chunk_id, document_id, project_id, label, path, keywords, questions, section_keywords, body)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );

/** In reading order. */
export const readDocumentChunks = (db: DatabaseSync, documentId: string) =>
  sql(db, "SELECT * FROM document_chunk WHERE document_id = ? ORDER BY ord").all(documentId).map(toChunk);

export const toChunk = (row: Row): Chunk => ({
  id: text(row.id),
  sectionId: textOrNull(row.section_id),
  order: integer(row.ord),
  unit: word(ChunkUnit.options, row.unit),
  label: textOrNull(row.label),
  path: text(row.path),
  text: text(row.text),
  chars: integer(row.chars),
  blockIds: JSON.parse(text(row.block_ids_json)),
  rows: JSON.parse(textOrNull(row.rows_json) ?? "null"),
  firstPage: integer(row.first_page),
  lastPage: integer(row.last_page),
  positions: JSON.parse(text(row.positions_json)),
  keywords: JSON.parse(text(row.keywords_json)),
  questions: JSON.parse(text(row.questions_json)),
  enrichedBy: wordOrNull(["model", "user"], row.enriched_by),
});

/** The documents without chunks, oldest first, save those in which a good cut found nothing. */
export const listDocumentsToChunk = (db: DatabaseSync) =>
  sql(
    db,
    `SELECT id FROM document
     WHERE status <> 'reading' AND CASE
       WHEN json_valid(report_json) AND json_type(report_json, '$.g10') = 'object'
       THEN json_extract(report_json, '$.g10.chunks') = 0 AND json_extract(report_json, '$.g10.pass') = 0
       ELSE 1 END
     ORDER BY created_at, id`,
  )
    .all()
    .map((row) => text(row.id));

/** The project's documents that have been read and cut, newest first. */
export const listSearchableDocuments = (db: DatabaseSync, projectId: string) =>
  sql(
    db,
    `SELECT id FROM document WHERE project_id = ? AND status <> 'reading' AND genre IS NOT NULL
     ORDER BY created_at DESC, id`,
  )
    .all(projectId)
    .map((row) => text(row.id));

/** How much text a document of the project has. One that `waits` has none yet: it is being read, cut or recognised. */
export function findDocumentText(db: DatabaseSync, projectId: string, documentId: string) {
  const row = sql(
    db,
    `SELECT name, (SELECT total(chars) FROM document_chunk WHERE document_id = document.id) AS chars,
            read_error IS NULL AND (status = 'reading' OR genre IS NULL OR EXISTS (
              SELECT 1 FROM document_page AS page WHERE document_id = document.id AND page.status = 'pending')) AS busy
     FROM document WHERE project_id = ? AND id = ?`,
  ).get(projectId, documentId);
  if (!row) return null;
  const chars = Number(row.chars);
  return { id: documentId, name: text(row.name), chars, waits: chars === 0 && row.busy === 1 };
}
export type DocumentText = NonNullable<ReturnType<typeof findDocumentText>>;

const { label, path, keywords, questions, sectionKeywords, body } = SEARCH_WEIGHTS;
/** How much each column counts, in the order of the columns of both tables; the first three are ids. */
const RANKING = `bm25(${[0, 0, 0, label, path, keywords, questions, sectionKeywords, body].join(", ")})`;

type ChunkSearch = {
  /** "fold" finds words whatever their accents; its query must be folded too. */
  table: "exact" | "fold";
  /** In the query language of the full-text engine. */
  match: string;
  projectId: string;
  documentIds: readonly string[];
  limit: number;
};

/**
 * Best first: the lower the rank, the better the match. The engine ranks all that matches by itself, so that only the
 * rows which are returned, and those of other documents that rank among them, are read.
 */
export function searchChunkIndex(db: DatabaseSync, { table, match, projectId, documentIds, limit }: ChunkSearch) {
  const index = table === "exact" ? "chunk_search_exact" : "chunk_search_fold";
  return sql(
    db,
    `SELECT chunk.id, chunk.document_id, chunk.unit, chunk.section_id, hit.rank
     FROM ${index} AS hit CROSS JOIN document_chunk AS chunk ON chunk.seq = hit.rowid
     WHERE hit.${index} MATCH ? AND hit.rank MATCH '${RANKING}' AND hit.project_id = ?
       AND hit.document_id IN (SELECT value FROM json_each(?))
     ORDER BY hit.rank LIMIT ?`,
  )
    .all(match, projectId, JSON.stringify(documentIds), limit)
    .map((row) => ({
      chunkId: text(row.id),
      documentId: text(row.document_id),
      unit: word(ChunkUnit.options, row.unit),
      sectionId: textOrNull(row.section_id),
      rank: real(row.rank),
    }));
}
export type SearchHit = ReturnType<typeof searchChunkIndex>[number];

const MATCHES_PATTERN = "document_id IN (SELECT value FROM json_each(?1)) AND label GLOB pattern.value";
const ANCHOR_QUERIES = {
  node: `SELECT DISTINCT document_id, piece.id, label FROM json_each(?2) AS pattern CROSS JOIN document_node AS piece
         WHERE ${MATCHES_PATTERN} AND kind <> 'term' AND json_type(props_json, '$.external') IS NOT 'true'
         ORDER BY document_id, piece.rowid`,
  section: `SELECT DISTINCT document_id, piece.id, numbering AS label
            FROM json_each(?2) AS pattern CROSS JOIN document_section AS piece
            WHERE ${MATCHES_PATTERN} ORDER BY document_id, piece.id`,
  chunk: `SELECT DISTINCT document_id, piece.id, label FROM json_each(?2) AS pattern CROSS JOIN document_chunk AS piece
          WHERE ${MATCHES_PATTERN} ORDER BY document_id, ord`,
} as const;

/**
 * What a question can name in the documents: first the things that they define, then sections, then chunks. Only labels
 * that match one of the GLOB `patterns` are listed.
 */
export function listDocumentAnchors(
  db: DatabaseSync,
  documentIds: readonly string[],
  patterns: readonly string[] = ["*"],
) {
  const kinds = ["node", "section", "chunk"] as const;
  return kinds.flatMap((kind) =>
    sql(db, ANCHOR_QUERIES[kind])
      .all(JSON.stringify(documentIds), JSON.stringify([...new Set(patterns)]))
      .map((row) => ({ documentId: text(row.document_id), kind, id: text(row.id), label: text(row.label) })),
  );
}
