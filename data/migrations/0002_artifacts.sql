-- Exams, lesson plans and decks in their versions, the curriculum packages they follow, and uploaded slide templates.

CREATE TABLE artifact (
  id TEXT NOT NULL PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  kind TEXT NOT NULL CHECK (kind IN ('exam', 'lesson', 'deck')),
  title TEXT NOT NULL,
  last_job_json TEXT,
  bundle_id TEXT,
  is_sample INTEGER NOT NULL CHECK (is_sample IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

CREATE INDEX artifact_by_project ON artifact (project_id, kind);
CREATE INDEX artifact_by_bundle ON artifact (bundle_id) WHERE bundle_id IS NOT NULL;

-- `parent_id` and `job_id` may name rows that are gone: no references.
CREATE TABLE artifact_version (
  id TEXT NOT NULL PRIMARY KEY,
  artifact_id TEXT NOT NULL REFERENCES artifact (id) ON DELETE CASCADE,
  seq INTEGER NOT NULL CHECK (seq >= 1),
  status TEXT NOT NULL CHECK (status IN ('draft', 'approved')),
  source TEXT NOT NULL CHECK (source IN ('setup', 'generated', 'regenerated', 'edited')),
  parent_id TEXT,
  revision INTEGER NOT NULL CHECK (revision >= 1),
  model_json TEXT NOT NULL,
  standards_json TEXT NOT NULL,
  job_id TEXT,
  job_amount TEXT,
  approved_at TEXT,
  approved_profiles TEXT,
  gate_report_id TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  UNIQUE (artifact_id, seq)
) STRICT;

-- The audit trail names acknowledgements by id: an id is never given twice.
CREATE TABLE warning_ack (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  version_id TEXT NOT NULL REFERENCES artifact_version (id) ON DELETE CASCADE,
  key TEXT NOT NULL,
  fingerprint TEXT NOT NULL,
  acked_at TEXT NOT NULL,
  profiles TEXT NOT NULL,
  UNIQUE (version_id, key, fingerprint)
) STRICT;

CREATE TABLE standards_pack (
  code TEXT NOT NULL,
  version TEXT NOT NULL,
  checksum TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('valid', 'broken')),
  source TEXT NOT NULL CHECK (source = 'bundled'),
  released_on TEXT,
  files_checked INTEGER NOT NULL CHECK (files_checked >= 0),
  checked_at TEXT NOT NULL,
  installed_at TEXT NOT NULL,
  PRIMARY KEY (code, version)
) STRICT;

CREATE TABLE deck_template (
  id TEXT NOT NULL PRIMARY KEY,
  look_json TEXT NOT NULL,
  created_at TEXT NOT NULL,
  removed_at TEXT
) STRICT;
