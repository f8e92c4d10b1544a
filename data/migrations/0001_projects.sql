-- Settings, the audit trail, and projects with what hangs on them directly: files, AI jobs and cached answers.

CREATE TABLE app_setting (
  key TEXT NOT NULL PRIMARY KEY,
  value TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

-- Outlives the projects it speaks of: no reference.
CREATE TABLE audit_trail (
  id INTEGER PRIMARY KEY,
  at TEXT NOT NULL,
  action TEXT NOT NULL,
  subject_id TEXT NOT NULL,
  project_id TEXT,
  profiles TEXT NOT NULL,
  result TEXT NOT NULL CHECK (result IN ('success', 'failure')),
  detail TEXT
) STRICT;

CREATE INDEX audit_trail_by_project ON audit_trail (project_id, at, id);

CREATE TABLE project (
  id TEXT NOT NULL PRIMARY KEY,
  level TEXT NOT NULL CHECK (level IN ('k12', 'course', 'program')),
  name TEXT NOT NULL,
  name_norm TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('active', 'archived')),
  ai_off INTEGER NOT NULL CHECK (ai_off IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  last_opened_at TEXT,
  is_sample INTEGER NOT NULL CHECK (is_sample IN (0, 1))
) STRICT;

CREATE VIRTUAL TABLE project_search USING fts5 (project_id UNINDEXED, name_norm);

CREATE TRIGGER project_search_insert AFTER INSERT ON project BEGIN
  INSERT INTO project_search (project_id, name_norm) VALUES (new.id, new.name_norm);
END;

CREATE TRIGGER project_search_update AFTER UPDATE OF name_norm ON project WHEN new.name_norm <> old.name_norm BEGIN
  UPDATE project_search SET name_norm = new.name_norm WHERE project_id = new.id;
END;

CREATE TRIGGER project_search_delete AFTER DELETE ON project BEGIN
  DELETE FROM project_search WHERE project_id = old.id;
END;

CREATE TABLE project_setting (
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  key TEXT NOT NULL,
  value TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  PRIMARY KEY (project_id, key)
) STRICT;

CREATE TABLE file_object (
  sha256 TEXT NOT NULL PRIMARY KEY,
  ext TEXT NOT NULL,
  bytes INTEGER NOT NULL,
  created_at TEXT NOT NULL
) STRICT;

-- No cascade from the file: a file with references must not be deleted.
CREATE TABLE file_ref (
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  kind TEXT NOT NULL CHECK (kind IN ('render', 'source')),
  owner_id TEXT NOT NULL,
  sha256 TEXT NOT NULL REFERENCES file_object (sha256),
  created_at TEXT NOT NULL,
  PRIMARY KEY (project_id, kind, owner_id, sha256)
) STRICT;

CREATE INDEX file_ref_by_file ON file_ref (sha256);

CREATE TABLE job (
  id TEXT NOT NULL PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  artifact_kind TEXT NOT NULL,
  status TEXT NOT NULL CHECK (
    status IN ('queued', 'waiting_network', 'waiting_turn', 'running', 'done', 'error', 'cancelled', 'expired')
  ),
  queue_reason TEXT CHECK (queue_reason IN ('project_ai_off', 'estimate_raised')),
  confirmed_upper_bound TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  progress_at TEXT NOT NULL
) STRICT;

CREATE INDEX job_by_project ON job (project_id, status);
CREATE INDEX job_by_status ON job (status);

-- A call that outlives its project ends its step by id: an id is never given twice.
CREATE TABLE job_step (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  job_id TEXT NOT NULL REFERENCES job (id) ON DELETE CASCADE,
  seq INTEGER NOT NULL CHECK (seq >= 1),
  attempt INTEGER NOT NULL CHECK (attempt >= 1),
  skill_id TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('pending', 'running', 'done', 'error', 'interrupted', 'cancelled')),
  cache_used INTEGER NOT NULL DEFAULT 0 CHECK (cache_used IN (0, 1)),
  content_hash TEXT,
  prompt_version TEXT,
  model TEXT,
  input_tokens INTEGER NOT NULL DEFAULT 0,
  output_tokens INTEGER NOT NULL DEFAULT 0,
  cache_write_tokens INTEGER NOT NULL DEFAULT 0,
  cache_read_tokens INTEGER NOT NULL DEFAULT 0,
  amount TEXT,
  billed INTEGER NOT NULL DEFAULT 0 CHECK (billed IN (0, 1)),
  error_code TEXT,
  started_at TEXT,
  ended_at TEXT,
  UNIQUE (job_id, seq, attempt)
) STRICT;

CREATE TABLE ai_cache (
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  skill_id TEXT NOT NULL,
  content_hash TEXT NOT NULL,
  prompt_version TEXT NOT NULL,
  result_json TEXT NOT NULL,
  created_at TEXT NOT NULL,
  PRIMARY KEY (project_id, skill_id, content_hash, prompt_version)
) STRICT;
