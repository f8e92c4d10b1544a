import type { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import { testStore } from "../testing/store.ts";
import { count } from "./database.ts";

/** Columns are required unless marked null; `>` names the table whose rows take theirs with them when deleted. */
const SCHEMA = `
app_setting: key text, value text, updated_at text
audit_trail: id integer, at text, action text, subject_id text, project_id text null, profiles text, result text,
    detail text null
project: id text, level text, name text, name_norm text, status text, ai_off integer, created_at text,
    updated_at text, last_opened_at text null, is_sample integer
project_setting: project_id text > project, key text, value text, updated_at text
file_object: sha256 text, ext text, bytes integer, created_at text
file_ref: project_id text > project, kind text, owner_id text, sha256 text > file_object kept, created_at text
job: id text, project_id text > project, kind text, artifact_kind text, status text, queue_reason text null,
    confirmed_upper_bound text null, created_at text, updated_at text, progress_at text
job_step: id integer, job_id text > job, seq integer, attempt integer, skill_id text, status text,
    cache_used integer = 0, content_hash text null, prompt_version text null, model text null,
    input_tokens integer = 0, output_tokens integer = 0, cache_write_tokens integer = 0,
    cache_read_tokens integer = 0, amount text null, billed integer = 0, error_code text null, started_at text null,
    ended_at text null
ai_cache: project_id text > project, skill_id text, content_hash text, prompt_version text, result_json text,
    created_at text
conversation: id integer, project_id text null > project, title text, created_at text, updated_at text,
    route text null
conversation_message: id integer, conversation_id integer > conversation, seq integer, role text, text text,
    blocks_json text, actions_json text, context_json text, call_id text null, input_tokens integer null,
    output_tokens integer null, cache_write_tokens integer null, cache_read_tokens integer null, amount text null,
    stopped integer = 0, error_code text null, created_at text, sent_blocks_json text null, kieu text null
artifact: id text, project_id text > project, kind text, title text, last_job_json text null, bundle_id text null,
    is_sample integer, created_at text, updated_at text
artifact_version: id text, artifact_id text > artifact, seq integer, status text, source text, parent_id text null,
    revision integer, model_json text, standards_json text, job_id text null, job_amount text null,
    approved_at text null, approved_profiles text null, gate_report_id text null, created_at text, updated_at text
warning_ack: id integer, version_id text > artifact_version, key text, fingerprint text, acked_at text, profiles text
standards_pack: code text, version text, checksum text, status text, source text, released_on text null,
    files_checked integer, checked_at text, installed_at text
document: id text, project_id text > project, sha256 text, name text, bytes integer, page_count integer,
    pages_read integer, kind text, status text, report_json text null, read_error text null, genre text null,
    genre_source text null, created_at text, updated_at text
document_page: document_id text > document, page_no integer, page_label text null, width real, height real,
    slide integer, route text, status text, chars integer, broken_ratio real, legacy_ratio real, syllable_ratio real,
    legacy_encoding text null, image_ratio real null
document_block: id text, document_id text > document, page_no integer, docx_path text null, bbox_json text null,
    bbox_quality text, type text, source text, level integer null, ord integer, section_id text null, text text,
    latex text null, cells_json text null, uncertain_json text, continues_from text null, continues_to text null
document_section: id text, document_id text > document, numbering text null, title text, level integer, ord integer,
    first_page integer, last_page integer, parent_id text null, first_block text, last_block text, summary text null,
    summary_evidence_json text
document_chunk: seq integer, id text, document_id text > document, section_id text null, ord integer, unit text,
    label text null, path text, text text, chars integer, first_page integer, last_page integer, block_ids_json text,
    positions_json text, keywords_json text, questions_json text, rows_json text null, enriched_by text null
document_exclusion: document_id text > document, target_id text, created_at text
deck_template: id text, look_json text, created_at text, removed_at text null
research_report: id text, project_id text > project, title text, report_json text, kieu text,
    source_message_id integer null, created_at text, updated_at text
document_node: id text, document_id text > document, kind text, label text, props_json text, evidence_json text
document_edge: id integer, document_id text > document, from_id text, to_id text null, kind text, target text null,
    evidence_json text, resolved_by text null
project_search: project_id, name_norm
chunk_search_exact: chunk_id, document_id, project_id, label, path, keywords, questions, section_keywords, body
chunk_search_fold: chunk_id, document_id, project_id, label, path, keywords, questions, section_keywords, body
`;

/**
 * The type filter leaves out views and the shadow tables in which full-text tables keep their
 * data. `schema_version` is dropped because `readSchemaVersion` creates it, not a migration file.
 */
const tablesOf = (db: DatabaseSync) =>
  db
    .prepare("SELECT name FROM pragma_table_list WHERE schema = 'main' AND type IN ('table', 'virtual')")
    .all()
    .map(({ name }) => String(name))
    .filter((name) => !name.startsWith("sqlite_") && name !== "schema_version");

/**
 * A key column may report `notnull` 0, so its place in the key (`pk`, 0 for none) counts as
 * required too. Full-text columns have neither a type nor a NOT NULL; treating them as required
 * makes them print as bare names.
 */
function columnsOf(db: DatabaseSync, table: string) {
  const references = db.prepare("SELECT * FROM pragma_foreign_key_list(?)").all(table);
  const isFullText = table.includes("_search");
  return db
    .prepare("SELECT * FROM pragma_table_info(?)")
    .all(table)
    .map((column) => {
      // Looked up by the referring column. A delete rule other than CASCADE prints as "kept":
      // "sha256 text > file_object kept".
      const reference = references.find(({ from }) => from === column.name);
      return {
        name: String(column.name),
        type: String(column.type).toLowerCase(),
        required: column.notnull === 1 || column.pk !== 0 || isFullText,
        default: column.dflt_value,
        parent: reference && String(reference.table),
        cascades: reference?.on_delete === "CASCADE",
      };
    });
}

test("the migrations create exactly these tables", () => {
  const db = testStore();
  const written = tablesOf(db).map((table) => {
    // Empty parts fall away: `cache_used`, required and with default 0, becomes "cache_used
    // integer = 0", and a nullable `detail` becomes "detail text null".
    const columns = columnsOf(db, table).map((column) =>
      [
        column.name,
        column.type,
        column.required ? "" : "null",
        column.default === null ? "" : `= ${column.default}`,
        column.parent ? `> ${column.parent}${column.cascades ? "" : " kept"}` : "",
      ]
        .filter(Boolean)
        .join(" "),
    );
    return `${table}: ${columns.join(", ")}`;
  });
  // Joins continued lines to their table. They are indented by four spaces and three are removed
  // with the line break, so the fourth remains as the space after the comma. Another indent would
  // make the comparison fail.
  const expected = SCHEMA.trim().replaceAll(",\n   ", ",").split("\n");
  // A continued line that was not joined would count as a table of its own and show up here.
  expect(expected).toHaveLength(28);
  // Sorting makes the order of the tables irrelevant; the order of columns within a table still
  // counts.
  expect(written.sort()).toEqual(expected.sort());
});

test("a deleted project takes along every row it owns, and no other", () => {
  const db = testStore();
  db.exec("PRAGMA ignore_check_constraints = ON");
  // `project_search` gets no row from the loop, but it is among the tables counted after the
  // deletion and must be empty then.
  const tables = tablesOf(db).filter((table) => table !== "project_search");
  // One row in every table, each referring to the one row of its parent.
  db.exec("PRAGMA foreign_keys = OFF");
  for (const table of tables) {
    const columns = columnsOf(db, table);
    // With 1 or '1' in every column, each key is 1 and each reference points to it. Nullable
    // references are filled too, so the optional project of a conversation is tested as well.
    // Check constraints are off because '1' need not be a permitted status or kind.
    const values = columns.map(({ type }) => (type === "integer" || type === "real" ? "1" : "'1'"));
    db.exec(`INSERT INTO ${table} (${columns.map(({ name }) => name)}) VALUES (${values})`);
  }
  db.exec("PRAGMA foreign_keys = ON");
  // Switching enforcement on does not look at rows already there. This proves that each reference
  // found its parent; otherwise the deletion below could miss a row for the wrong reason.
  expect(db.prepare("PRAGMA foreign_key_check").all()).toEqual([]);

  // Cascades run through several levels, such as project, artifact, artifact_version, warning_ack.
  // Full-text tables cannot have foreign keys, so their rows have to go by triggers.
  db.exec("DELETE FROM project");

  const kept = tablesOf(db).filter((table) => count(db, `SELECT count(*) FROM ${table}`) > 0);
  // `audit_trail` has a `project_id` but no reference, so its entries outlive the project.
  // `file_object` stays because `file_ref` points to it and not the reverse;
  // `collectUnreferencedFiles` removes such rows.
  expect(kept.sort()).toEqual(["app_setting", "audit_trail", "deck_template", "file_object", "standards_pack"]);
});

test("accents tell words apart in the exact table only", () => {
  const db = testStore();
  // The double quotes make the word a plain string for the full-text query, not syntax. The table
  // name cannot be bound as a parameter, so it is put into the text.
  const find = (table: string, word: string) =>
    count(db, `SELECT count(*) FROM ${table} WHERE ${table} MATCH ?`, `"${word}"`);
  for (const table of ["chunk_search_exact", "chunk_search_fold"]) {
    db.prepare(`INSERT INTO ${table} (chunk_id, body) VALUES ('abc', 'Má')`).run();
  }
  // The stored word is "Má", so finding "má" also shows that case is ignored here while the accent
  // is not.
  expect([find("chunk_search_exact", "má"), find("chunk_search_exact", "ma")]).toEqual([1, 0]);
  // "abc" is stored as the `chunk_id`; no match means that this column is kept but not searched.
  expect([find("chunk_search_fold", "ma"), find("chunk_search_fold", "abc")]).toEqual([1, 0]);
});
