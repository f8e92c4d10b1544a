/** Answers of the AI, kept by what was asked, so that a project pays for the same question once. */
import type { DatabaseSync } from "node:sqlite";
import { Sha256Hex, SkillId } from "#core/base/values.ts";
import { strictCanonicalJson } from "../base/canonical-json.ts";
import { sql, text, transaction } from "../base/database.ts";
import { accepts, checkFields, matches } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";
import { findProjectOrThrow } from "../projects/records.ts";

/**
 * All four parts must match for an answer to be found, so a new prompt version misses the answers
 * of the old one.
 */
type AiCacheKey = { projectId: string; skillId: string; contentHash: string; promptVersion: string };

/**
 * Both reading and writing call this before any SQL runs. One error names all the fields that
 * fail.
 */
const checkKey = ({ projectId, skillId, contentHash, promptVersion }: AiCacheKey) =>
  checkFields({
    projectId: matches(/^[0-9a-f-]{36}$/, projectId),
    skillId: accepts(SkillId, skillId) && skillId.length <= 50,
    contentHash: accepts(Sha256Hex, contentHash),
    promptVersion: accepts(Sha256Hex, promptVersion),
  });

/**
 * The answer is wrapped in an object so that a stored JSON null, { result: null }, differs from
 * null for nothing found.
 */
export function findAiCache(db: DatabaseSync, key: AiCacheKey): { result: unknown } | null {
  checkKey(key);
  const row = sql(
    db,
    `SELECT result_json FROM ai_cache
     WHERE project_id = ? AND skill_id = ? AND content_hash = ? AND prompt_version = ?`,
  ).get(key.projectId, key.skillId, key.contentHash, key.promptVersion);
  return row ? { result: JSON.parse(text(row.result_json)) } : null;
}

/** Replaces an earlier answer under the same key. */
export function putAiCache(db: DatabaseSync, key: AiCacheKey, { result }: { result: unknown }, at: Date) {
  checkKey(key);
  // Called only for its refusal of values that JSON would lose or alter. The text stored below
  // comes from JSON.stringify and keeps the members in their own order.
  strictCanonicalJson(result, "result");
  const time = toIsoTimestamp(at);
  transaction(db, () => {
    // Looked up inside the transaction, so that an unknown project is reported by its id before
    // the insert is tried.
    findProjectOrThrow(db, key.projectId);
    sql(
      db,
      `INSERT INTO ai_cache (project_id, skill_id, content_hash, prompt_version, result_json, created_at)
       VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET result_json = excluded.result_json, created_at = excluded.created_at`,
    ).run(key.projectId, key.skillId, key.contentHash, key.promptVersion, JSON.stringify(result), time);
  });
  return true;
}
