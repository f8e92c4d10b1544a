/** Slide templates that the teacher uploaded. A removed one is kept for the decks that were made with it. */
import type { DatabaseSync } from "node:sqlite";
import { DeckTemplateLook } from "#core/teach/deck-template.ts";
import { count, type Row, sql, text } from "../base/database.ts";
import { checkFields, parseField } from "../base/input.ts";
import { readJson } from "../base/json-column.ts";

type DeckTemplateRecord = { id: string; look: DeckTemplateLook; createdAt: string };

/** Null when the look is of a shape that is no longer known. */
function toTemplate(row: Row): DeckTemplateRecord | null {
  const look = readJson(DeckTemplateLook, row.look_json, null);
  return look && { id: text(row.id), look, createdAt: text(row.created_at) };
}

export function insertDeckTemplate(
  db: DatabaseSync,
  { id, look, at }: { id: string; look: DeckTemplateLook; at: Date },
): DeckTemplateRecord {
  const checked = parseField(DeckTemplateLook, look, "look");
  const createdAt = at.toISOString();
  const { changes } = sql(
    db,
    "INSERT INTO deck_template (id, look_json, created_at) VALUES (?, ?, ?) ON CONFLICT DO NOTHING",
  ).run(id, JSON.stringify(checked), createdAt);
  checkFields({ id: changes === 1 });
  return { id, look: checked, createdAt };
}

/** Those that are still offered, newest first. */
export const listActiveDeckTemplates = (db: DatabaseSync) =>
  sql(db, "SELECT * FROM deck_template WHERE removed_at IS NULL ORDER BY created_at DESC, rowid DESC")
    .all()
    .flatMap((row) => toTemplate(row) ?? []);

/** Removed ones too. */
export function findDeckTemplate(db: DatabaseSync, id: string) {
  const row = sql(db, "SELECT * FROM deck_template WHERE id = ?").get(id);
  return row ? toTemplate(row) : null;
}

/** Returns false when it was removed before. */
export const markDeckTemplateRemoved = (db: DatabaseSync, id: string, at: Date) =>
  sql(db, "UPDATE deck_template SET removed_at = ? WHERE id = ? AND removed_at IS NULL").run(at.toISOString(), id)
    .changes === 1;

/** How many decks have a version that was made with the template. */
export const countDeckTemplateUses = (db: DatabaseSync, id: string) =>
  count(
    db,
    // Decks are long: only those that hold the id anywhere are read as JSON.
    `SELECT count(*) FROM artifact WHERE kind = 'deck' AND EXISTS (
       SELECT 1 FROM artifact_version
       WHERE artifact_id = artifact.id AND instr(model_json, ?1) > 0 AND json_extract(model_json, '$.setup.mauId') = ?1)`,
    id,
  );
