-- Source documents, what was read in them, and the passages that searches find.

CREATE TABLE document (
  id TEXT NOT NULL PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  sha256 TEXT NOT NULL,
  name TEXT NOT NULL,
  bytes INTEGER NOT NULL,
  page_count INTEGER NOT NULL,
  pages_read INTEGER NOT NULL,
  kind TEXT NOT NULL CHECK (kind IN ('pdf', 'docx', 'pptx', 'image')),
  status TEXT NOT NULL,
  report_json TEXT,
  read_error TEXT,
  genre TEXT,
  genre_source TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

CREATE INDEX document_by_project ON document (project_id, sha256);

-- The tables of a reading do not refer to each other: blocks are written before the sections they name.
CREATE TABLE document_page (
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  page_no INTEGER NOT NULL,
  page_label TEXT,
  width REAL NOT NULL,
  height REAL NOT NULL,
  slide INTEGER NOT NULL,
  route TEXT NOT NULL,
  status TEXT NOT NULL,
  chars INTEGER NOT NULL,
  broken_ratio REAL NOT NULL,
  legacy_ratio REAL NOT NULL,
  syllable_ratio REAL NOT NULL,
  legacy_encoding TEXT,
  image_ratio REAL,
  PRIMARY KEY (document_id, page_no)
) STRICT;

CREATE TABLE document_block (
  id TEXT NOT NULL PRIMARY KEY,
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  page_no INTEGER NOT NULL,
  docx_path TEXT,
  bbox_json TEXT,
  bbox_quality TEXT NOT NULL,
  type TEXT NOT NULL,
  source TEXT NOT NULL,
  level INTEGER,
  ord INTEGER NOT NULL,
  section_id TEXT,
  text TEXT NOT NULL,
  latex TEXT,
  cells_json TEXT,
  uncertain_json TEXT NOT NULL,
  continues_from TEXT,
  continues_to TEXT
) STRICT;

CREATE INDEX document_block_by_document ON document_block (document_id, ord);

CREATE TABLE document_section (
  id TEXT NOT NULL,
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  numbering TEXT,
  title TEXT NOT NULL,
  level INTEGER NOT NULL,
  ord INTEGER NOT NULL,
  first_page INTEGER NOT NULL,
  last_page INTEGER NOT NULL,
  parent_id TEXT,
  first_block TEXT NOT NULL,
  last_block TEXT NOT NULL,
  summary TEXT,
  summary_evidence_json TEXT NOT NULL
) STRICT;

CREATE INDEX document_section_by_document ON document_section (document_id, id);

CREATE TABLE document_node (
  id TEXT NOT NULL,
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  label TEXT NOT NULL,
  props_json TEXT NOT NULL,
  evidence_json TEXT NOT NULL
) STRICT;

CREATE INDEX document_node_by_document ON document_node (document_id);

CREATE TABLE document_edge (
  id INTEGER PRIMARY KEY,
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  from_id TEXT NOT NULL,
  to_id TEXT,
  kind TEXT NOT NULL,
  target TEXT,
  evidence_json TEXT NOT NULL,
  resolved_by TEXT
) STRICT;

CREATE INDEX document_edge_by_document ON document_edge (document_id);

-- `seq` is also the row id of the chunk's two full-text rows.
CREATE TABLE document_chunk (
  seq INTEGER PRIMARY KEY,
  id TEXT NOT NULL,
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  section_id TEXT,
  ord INTEGER NOT NULL,
  unit TEXT NOT NULL,
  label TEXT,
  path TEXT NOT NULL,
  text TEXT NOT NULL,
  chars INTEGER NOT NULL,
  first_page INTEGER NOT NULL,
  last_page INTEGER NOT NULL,
  block_ids_json TEXT NOT NULL,
  positions_json TEXT NOT NULL,
  keywords_json TEXT NOT NULL,
  questions_json TEXT NOT NULL,
  rows_json TEXT,
  enriched_by TEXT
) STRICT;

CREATE INDEX document_chunk_by_document ON document_chunk (document_id, ord);

-- The same chunks twice, columns in the order of their ranking weights: as written, where accents tell words apart,
-- and folded, for queries typed without accents.
CREATE VIRTUAL TABLE chunk_search_exact USING fts5 (
  chunk_id UNINDEXED, document_id UNINDEXED, project_id UNINDEXED,
  label, path, keywords, questions, section_keywords, body,
  tokenize = 'unicode61 remove_diacritics 0'
);

CREATE VIRTUAL TABLE chunk_search_fold USING fts5 (
  chunk_id UNINDEXED, document_id UNINDEXED, project_id UNINDEXED,
  label, path, keywords, questions, section_keywords, body
);

CREATE TRIGGER document_chunk_delete AFTER DELETE ON document_chunk BEGIN
  DELETE FROM chunk_search_exact WHERE rowid = old.seq;
  DELETE FROM chunk_search_fold WHERE rowid = old.seq;
END;

-- A mark outlives the block or section that carries its id: a new reading replaces those.
CREATE TABLE document_exclusion (
  document_id TEXT NOT NULL REFERENCES document (id) ON DELETE CASCADE,
  target_id TEXT NOT NULL,
  created_at TEXT NOT NULL,
  PRIMARY KEY (document_id, target_id)
) STRICT;
