/** Single pieces of a document, each found through an index: a search needs a few dozen of a book's many thousands. */
import type { DatabaseSync } from "node:sqlite";
import type { EdgeKind, NodeKind } from "#core/documents/vocabulary.ts";
import { count, sql, text } from "../base/database.ts";
import { toChunk } from "./chunks.ts";
import { toBlock, toNode, toSection } from "./reading-rows.ts";

/** What each of the blocks holds, as a text that is good only for comparing. Blocks that do not exist are left out. */
export const readBlockContents = (db: DatabaseSync, blockIds: readonly string[]) =>
  new Map(
    sql(
      db,
      `SELECT id, text || coalesce(cells_json, '') AS content FROM document_block
       WHERE id IN (SELECT value FROM json_each(?))`,
    )
      .all(JSON.stringify(blockIds))
      .map((row) => [text(row.id), text(row.content)]),
  );

/** Lists stand in reading order; nodes and edges as they were stored. */
export function documentLookUps(db: DatabaseSync, documentId: string) {
  const rows = (source: string, key: string | number) => sql(db, source).all(documentId, key);
  const ids = (source: string, ...keys: string[]) =>
    sql(db, source)
      .all(documentId, ...keys)
      .map((row) => text(row.id));
  return {
    block: (id: string) => rows("SELECT * FROM document_block WHERE document_id = ? AND id = ?", id).map(toBlock)[0],
    firstBlocks: (limit: number) =>
      rows("SELECT * FROM document_block WHERE document_id = ? ORDER BY ord LIMIT ?", limit).map(toBlock),
    section: (id: string) =>
      rows("SELECT * FROM document_section WHERE document_id = ? AND id = ?", id).map(toSection)[0],
    sectionsOfLevel: (level: number) =>
      rows("SELECT * FROM document_section WHERE document_id = ? AND level = ? ORDER BY ord", level).map(toSection),
    deepestLevel: () =>
      count(db, "SELECT coalesce(max(level), 0) FROM document_section WHERE document_id = ?", documentId),
    node: (id: string) => rows("SELECT * FROM document_node WHERE document_id = ? AND id = ?", id).map(toNode)[0],
    nodesOfKind: (kind: NodeKind) =>
      rows("SELECT * FROM document_node WHERE document_id = ? AND kind = ? ORDER BY rowid", kind).map(toNode),

    /** The ids to which the edges of a kind lead from a piece, and those from which they lead to it. */
    targets: (kind: EdgeKind, from: string) =>
      ids(
        `SELECT to_id AS id FROM document_edge
         WHERE document_id = ? AND kind = ? AND from_id = ? AND to_id IS NOT NULL ORDER BY rowid`,
        kind,
        from,
      ),
    origins: (kind: EdgeKind, to: string) =>
      ids(
        "SELECT from_id AS id FROM document_edge WHERE document_id = ? AND kind = ? AND to_id = ? ORDER BY rowid",
        kind,
        to,
      ),

    /** The id of a chunk ends in its place. */
    chunk: (id: string) =>
      rows("SELECT * FROM document_chunk WHERE document_id = ? AND ord = ?", Number(id.split(":c")[1]))
        .map(toChunk)
        .find((chunk) => chunk.id === id),
    chunksOfSection: (sectionId: string | null) =>
      sql(db, "SELECT * FROM document_chunk WHERE document_id = ? AND section_id IS ? ORDER BY ord")
        .all(documentId, sectionId)
        .map(toChunk),
    /** Of the section and of all below it. */
    chunksUnder: (sectionId: string) =>
      rows(
        `WITH RECURSIVE under (id) AS (
           SELECT ?2
           UNION SELECT child.id FROM under CROSS JOIN document_section AS child
                 ON child.document_id = ?1 AND child.parent_id = under.id)
         SELECT chunk.* FROM under CROSS JOIN document_chunk AS chunk
         ON chunk.document_id = ?1 AND chunk.section_id = under.id ORDER BY chunk.ord`,
        sectionId,
      ).map(toChunk),
  };
}
