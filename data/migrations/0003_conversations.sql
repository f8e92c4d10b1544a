-- Conversations with the assistant, and the research reports saved from its answers.

-- Open screens and saved reports remember conversations and messages by id: an id is never given twice.
CREATE TABLE conversation (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  project_id TEXT REFERENCES project (id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  route TEXT
) STRICT;

CREATE INDEX conversation_by_project ON conversation (project_id, updated_at, id);
CREATE INDEX conversation_by_time ON conversation (updated_at, id);

CREATE TABLE conversation_message (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  conversation_id INTEGER NOT NULL REFERENCES conversation (id) ON DELETE CASCADE,
  seq INTEGER NOT NULL,
  role TEXT NOT NULL CHECK (role IN ('user', 'assistant', 'command', 'error')),
  text TEXT NOT NULL,
  blocks_json TEXT NOT NULL,
  actions_json TEXT NOT NULL,
  context_json TEXT NOT NULL,
  call_id TEXT,
  input_tokens INTEGER,
  output_tokens INTEGER,
  cache_write_tokens INTEGER,
  cache_read_tokens INTEGER,
  amount TEXT,
  stopped INTEGER NOT NULL DEFAULT 0,
  error_code TEXT,
  created_at TEXT NOT NULL,
  sent_blocks_json TEXT,
  kieu TEXT,
  UNIQUE (conversation_id, seq)
) STRICT;

CREATE INDEX conversation_message_by_call ON conversation_message (call_id) WHERE call_id IS NOT NULL;
CREATE INDEX conversation_message_by_time ON conversation_message (created_at);

-- A report stays when its message is deleted: no reference.
CREATE TABLE research_report (
  id TEXT NOT NULL PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES project (id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  report_json TEXT NOT NULL,
  kieu TEXT NOT NULL CHECK (kieu <> '' AND kieu NOT GLOB '*[^a-z_]*'),
  source_message_id INTEGER,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

CREATE INDEX research_report_by_project ON research_report (project_id);
