/** The tables of a reading, row by row. They do not refer to each other, so a block may name a section yet to come. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import {
  BlockTableCell,
  BoundingBox,
  type DocumentBlock,
  type DocumentEdge,
  type DocumentNode,
  type DocumentPage,
  type DocumentReading,
  type DocumentSection,
} from "#core/documents/reading.ts";
import {
  BLOCK_SOURCES,
  BlockType,
  BOX_QUALITIES,
  EDGE_KINDS,
  EDGE_RESOLVERS,
  LEGACY_ENCODINGS,
  NODE_KINDS,
  PAGE_ROUTES,
  PAGE_STATUSES,
} from "#core/documents/vocabulary.ts";
import {
  flag,
  integer,
  integerOrNull,
  type Row,
  real,
  realOrNull,
  sql,
  text,
  textOrNull,
  word,
  wordOrNull,
} from "../base/database.ts";
import { readJson } from "../base/json-column.ts";

/**
 * A table name cannot be bound as a parameter, so these words are put into the SQL text itself.
 * The literal type keeps `rowsOf` to this list. Chunks are not in it: their rows stay when a
 * reading is deleted.
 */
const TABLES = ["page", "block", "section", "node", "edge"] as const;

/**
 * Opens no transaction of its own. A caller that replaces a reading has to put this and
 * `insertReadingRows` into one, or a failure between them leaves the document without rows.
 */
export function deleteReadingRows(db: DatabaseSync, documentId: string) {
  for (const table of TABLES) sql(db, `DELETE FROM document_${table} WHERE document_id = ?`).run(documentId);
}

/**
 * Only adds rows; those of an earlier reading must be deleted first. The order of the five calls
 * is free, but the order within `nodes` and `edges` counts, since they have no `ord` column and
 * are read back as they were inserted.
 */
export function insertReadingRows(db: DatabaseSync, documentId: string, reading: DocumentReading) {
  insertPages(db, documentId, reading.pages);
  insertBlocks(db, documentId, reading.blocks);
  insertSections(db, documentId, reading.sections);
  insertNodes(db, documentId, reading.nodes);
  insertEdges(db, documentId, reading.edges);
}

/**
 * `order` goes into the SQL unescaped, so it must be a fixed column name, as it is in the calls
 * below. Only the document's id is bound.
 */
const rowsOf = (db: DatabaseSync, documentId: string, table: (typeof TABLES)[number], order: string) =>
  sql(db, `SELECT * FROM document_${table} WHERE document_id = ? ORDER BY ${order}`).all(documentId);

/** In reading order. */
export const readDocumentStructure = (db: DatabaseSync, documentId: string) => ({
  blocks: rowsOf(db, documentId, "block", "ord").map(toBlock),
  sections: rowsOf(db, documentId, "section", "ord").map(toSection),
});

/** All that a cut looks at: pages by number, nodes as they were stored. The edges, half of all rows, are left out. */
export const readDocumentContent = (db: DatabaseSync, documentId: string) => ({
  pages: rowsOf(db, documentId, "page", "page_no").map(toPage),
  ...readDocumentStructure(db, documentId),
  nodes: rowsOf(db, documentId, "node", "rowid").map(toNode),
});

/**
 * The counterpart of `insertReadingRows`. Edges are sorted by `id`, a column that `insertEdges`
 * leaves to the table to fill.
 */
export const readReadingRows = (db: DatabaseSync, documentId: string) => ({
  ...readDocumentContent(db, documentId),
  edges: rowsOf(db, documentId, "edge", "id").map(toEdge),
});

/**
 * Null becomes SQL NULL, not the JSON text "null". `readBlockContents` depends on that: it appends
 * `cells_json` to the text, and a block without cells must add nothing. An empty list is kept as
 * "[]".
 */
const json = (value: unknown) => (value === null ? null : JSON.stringify(value));

// Every row of a table is written with the same prepared statement: a reading may have many thousands.

function insertPages(db: DatabaseSync, documentId: string, pages: readonly DocumentPage[]) {
  // Values are bound by position, so columns, placeholders and the arguments of `run` must change
  // together. Two swapped numbers would be stored without an error.
  const insert = sql(
    db,
    `INSERT INTO document_page
       (document_id, page_no, page_label, width, height, slide, route, status, chars, broken_ratio, legacy_encoding,
        legacy_ratio, syllable_ratio, image_ratio)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  // An empty label is stored as NULL and comes back as null, not as "". `slide` is turned into 0
  // or 1 because node:sqlite does not bind booleans.
  for (const page of pages)
    insert.run(
      documentId,
      page.pageNo,
      page.pageLabel || null,
      page.width,
      page.height,
      Number(page.slide),
      page.route,
      page.status,
      page.chars,
      page.brokenRatio,
      page.legacyEncoding,
      page.legacyRatio,
      page.syllableRatio,
      page.imageRatio,
    );
}

/**
 * The route, status and encoding are checked against the vocabulary, so a word removed there
 * affects rows already stored. A null `imageRatio` stays distinct from 0.
 */
const toPage = (row: Row): DocumentPage => ({
  pageNo: integer(row.page_no),
  pageLabel: textOrNull(row.page_label),
  width: real(row.width),
  height: real(row.height),
  slide: flag(row.slide),
  route: word(PAGE_ROUTES, row.route),
  status: word(PAGE_STATUSES, row.status),
  chars: integer(row.chars),
  brokenRatio: real(row.broken_ratio),
  legacyEncoding: wordOrNull(LEGACY_ENCODINGS, row.legacy_encoding),
  legacyRatio: real(row.legacy_ratio),
  syllableRatio: real(row.syllable_ratio),
  imageRatio: realOrNull(row.image_ratio),
});

function insertBlocks(db: DatabaseSync, documentId: string, blocks: readonly DocumentBlock[]) {
  // Here the block's own id comes first and the document's second, while `insertPages` begins with
  // the document's.
  const insert = sql(
    db,
    `INSERT INTO document_block
       (id, document_id, page_no, docx_path, bbox_json, bbox_quality, type, level, ord, section_id, text, latex,
        cells_json, uncertain_json, continues_from, continues_to, source)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  // `order` is stored as `ord`, by which blocks are sorted on reading; their place in the array
  // has no effect on that.
  for (const block of blocks)
    insert.run(
      block.id,
      documentId,
      block.pageNo,
      block.docxPath,
      json(block.bbox),
      block.bboxQuality,
      block.type,
      block.level,
      block.order,
      block.sectionId,
      block.text,
      block.latex,
      json(block.cells),
      json(block.uncertain),
      block.continuesFrom,
      block.continuesTo,
      block.source,
    );
}

/**
 * Shared by the uncertain parts of blocks and the evidence of sections, nodes and edges: a
 * stricter schema here would touch all four.
 */
const Texts = z.array(z.string());
const Cells = z.array(BlockTableCell);
/**
 * Props are flat: a nested list or object does not match. A NaN would not survive the way through
 * JSON, which turns it into null.
 */
const Props = z.record(z.string(), z.union([z.string(), z.number(), z.boolean(), z.null()]));

/**
 * Also used by the look-ups, so a query that feeds it must select every column named here. The
 * last argument of `readJson` is the fallback: null for a missing box or missing cells, but an
 * empty list for `uncertain`, so callers can loop over it without a check.
 */
export const toBlock = (row: Row): DocumentBlock => ({
  id: text(row.id),
  pageNo: integer(row.page_no),
  docxPath: textOrNull(row.docx_path),
  bbox: readJson(BoundingBox, row.bbox_json, null),
  bboxQuality: word(BOX_QUALITIES, row.bbox_quality),
  type: word(BlockType.options, row.type),
  level: integerOrNull(row.level),
  order: integer(row.ord),
  sectionId: textOrNull(row.section_id),
  text: text(row.text),
  latex: textOrNull(row.latex),
  cells: readJson(Cells, row.cells_json, null),
  uncertain: readJson(Texts, row.uncertain_json, []),
  continuesFrom: textOrNull(row.continues_from),
  continuesTo: textOrNull(row.continues_to),
  source: word(BLOCK_SOURCES, row.source),
});

function insertSections(db: DatabaseSync, documentId: string, sections: readonly DocumentSection[]) {
  // `parent_id` and `level` are more than data to return: `chunksUnder` walks down the tree by the
  // first, and `sectionsOfLevel` and `deepestLevel` select by the second.
  const insert = sql(
    db,
    `INSERT INTO document_section
       (id, document_id, numbering, title, level, parent_id, ord, first_block, last_block, first_page, last_page,
        summary, summary_evidence_json)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  for (const section of sections)
    insert.run(
      section.id,
      documentId,
      section.numbering,
      section.title,
      section.level,
      section.parentId,
      section.order,
      section.firstBlock,
      section.lastBlock,
      section.firstPage,
      section.lastPage,
      section.summary,
      json(section.summaryEvidence),
    );
}

/**
 * The first and last block and page are read as required values, unlike numbering, parent and
 * summary, which may be null. A section therefore has to span at least one block when it is
 * stored.
 */
export const toSection = (row: Row): DocumentSection => ({
  id: text(row.id),
  numbering: textOrNull(row.numbering),
  title: text(row.title),
  level: integer(row.level),
  parentId: textOrNull(row.parent_id),
  order: integer(row.ord),
  firstBlock: text(row.first_block),
  lastBlock: text(row.last_block),
  firstPage: integer(row.first_page),
  lastPage: integer(row.last_page),
  summary: textOrNull(row.summary),
  summaryEvidence: readJson(Texts, row.summary_evidence_json, []),
});

/**
 * The order of the array survives only in the rowid, by which `readDocumentContent` and
 * `nodesOfKind` sort. Inserting in another order changes what they return.
 */
function insertNodes(db: DatabaseSync, documentId: string, nodes: readonly DocumentNode[]) {
  const insert = sql(
    db,
    "INSERT INTO document_node (id, document_id, kind, label, props_json, evidence_json) VALUES (?, ?, ?, ?, ?, ?)",
  );
  for (const { id, kind, label, props, evidence } of nodes)
    insert.run(id, documentId, kind, label, json(props), json(evidence));
}

/**
 * `label` is required, while props and evidence fall back to an empty object and an empty list.
 */
export const toNode = (row: Row): DocumentNode => ({
  id: text(row.id),
  kind: word(NODE_KINDS, row.kind),
  label: text(row.label),
  props: readJson(Props, row.props_json, {}),
  evidence: readJson(Texts, row.evidence_json, []),
});

/**
 * An edge may lead nowhere yet: with `to` null it is stored all the same, along with its `target`.
 * The look-up `targets` skips such an edge, while `origins` cannot match it, as NULL equals no id.
 */
function insertEdges(db: DatabaseSync, documentId: string, edges: readonly DocumentEdge[]) {
  const insert = sql(
    db,
    `INSERT INTO document_edge (document_id, from_id, to_id, kind, target, evidence_json, resolved_by)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  for (const { from, to, kind, target, evidence, resolvedBy } of edges)
    insert.run(documentId, from, to, kind, target, json(evidence), resolvedBy);
}

/**
 * Private, unlike the mappers for blocks, sections and nodes, because the look-ups take only ids
 * from the edges. `to`, `target` and `resolvedBy` may each be null.
 */
const toEdge = (row: Row): DocumentEdge => ({
  from: text(row.from_id),
  to: textOrNull(row.to_id),
  kind: word(EDGE_KINDS, row.kind),
  target: textOrNull(row.target),
  evidence: readJson(Texts, row.evidence_json, []),
  resolvedBy: wordOrNull(EDGE_RESOLVERS, row.resolved_by),
});
