/** The curriculum packages that the application found at its starts, and whether their files were whole. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import { StandardsStamp } from "#core/artifact/record.ts";
import { Count } from "#core/base/values.ts";
import { integer, type Row, sql, text, textOrNull, word } from "../base/database.ts";
import { parseRecord } from "../base/input.ts";
import { toIsoTimestamp } from "../base/stored-text.ts";

/**
 * Serves as the run-time check in recordStandardsPack and, through z.infer, as the type of its
 * argument.
 */
const PackCheck = z.object({
  ...StandardsStamp.shape,
  status: z.enum(["valid", "broken"]),
  source: z.literal("bundled"),
  filesChecked: Count,
});
type PackCheck = z.infer<typeof PackCheck>;

/** `checkedAt` is the last check, `installedAt` the first one of this version. */
type StandardsPackRecord = PackCheck & { releasedOn: string | null; checkedAt: string; installedAt: string };

/**
 * Keeps one row for each pair of code and version. The first check inserts it with both times
 * equal; a later one overwrites checksum, status, file count and checked_at. The update leaves
 * installed_at out, so it stays at the first check, and a new version gets a row and an
 * installed_at of its own.
 */
export function recordStandardsPack(db: DatabaseSync, check: PackCheck, at: Date) {
  const { code, version, checksum, status, source, filesChecked } = parseRecord(PackCheck, check);
  const row = sql(
    db,
    `INSERT INTO standards_pack (code, version, checksum, status, source, files_checked, checked_at, installed_at)
     VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7)
     ON CONFLICT (code, version) DO UPDATE SET checksum = excluded.checksum, status = excluded.status,
       files_checked = excluded.files_checked, checked_at = excluded.checked_at
     RETURNING *`,
  ).get(code, version, checksum, status, source, filesChecked, toIsoTimestamp(at));
  // RETURNING gives the row after an insert as well as after an update, so there is one to read
  // here.
  return toPack(row!);
}

const toPack = (row: Row): StandardsPackRecord => ({
  code: text(row.code),
  version: text(row.version),
  checksum: text(row.checksum),
  status: word(["valid", "broken"], row.status),
  source: word(["bundled"], row.source),
  releasedOn: textOrNull(row.released_on),
  filesChecked: integer(row.files_checked),
  checkedAt: text(row.checked_at),
  installedAt: text(row.installed_at),
});
