/** Warnings of the quality gates that the teacher has seen and accepts, each for one version. */
import type { DatabaseSync } from "node:sqlite";
import { Hex8 } from "#core/base/values.ts";
import { splitWorkProfiles, type WorkProfile } from "#core/base/vocabularies.ts";
import { ACK_KEY_PATTERN } from "#core/teach/ack-keys.ts";
import { type AuditActor, appendAuditEntry } from "../base/audit.ts";
import { integer, type Row, sql, text, transaction } from "../base/database.ts";
import { accepts, checkFields } from "../base/input.ts";
import { checkProjectWritable } from "../base/project-access.ts";
import { joinProfiles } from "../base/stored-text.ts";
import { touchArtifact } from "./records.ts";
import { checkActor, checkDraft, findVersionHead } from "./versions.ts";

type WarningAck = {
  id: number;
  versionId: string;
  key: string;
  /** Of the content that was warned about: once that changes, the warning stands again. */
  fingerprint: string;
  ackedAt: string;
  profiles: WorkProfile[];
};

/**
 * Listed in order of id whatever the fingerprint: acks of earlier content come back too, so a
 * caller has to compare fingerprints itself.
 */
export const listWarningAcks = (db: DatabaseSync, versionId: string) =>
  sql(db, "SELECT * FROM warning_ack WHERE version_id = ? ORDER BY id").all(versionId).map(toAck);

/** A warning that was accepted before is returned as it was. The version keeps its revision. */
export function insertWarningAck(
  db: DatabaseSync,
  { versionId, key, fingerprint }: { versionId: string; key: string; fingerprint: string },
  actor: AuditActor,
): WarningAck {
  const time = checkActor(actor);
  return transaction(db, () => {
    const version = findVersionHead(db, versionId);
    const { kind, projectId } = version.artifact;
    // The pattern depends on the kind of the artifact, so the version has to be found first.
    // `RegExp.test` turns its argument into a string, hence the `typeof` check: without it a value
    // that is no string could match.
    checkFields({
      key: typeof key === "string" && ACK_KEY_PATTERN[kind].test(key),
      fingerprint: accepts(Hex8, fingerprint),
    });
    checkProjectWritable(db, projectId, { writable: true });
    checkDraft(version);
    // Matches on all three values, so the same key with a new fingerprint gets a second row beside
    // the first.
    const known = sql(db, "SELECT * FROM warning_ack WHERE version_id = ? AND key = ? AND fingerprint = ?").get(
      versionId,
      key,
      fingerprint,
    );
    // Leaves before the insert, the touch and the audit entry: a repeat writes none of them, and
    // the first time and profiles stay. It comes after the checks, so a repeat goes through them
    // too.
    if (known) return toAck(known);
    // The returned row carries the new id, which the audit entry needs: id 7 becomes the subject
    // `ack:7`.
    const row = sql(
      db,
      "INSERT INTO warning_ack (version_id, key, fingerprint, acked_at, profiles) VALUES (?, ?, ?, ?, ?) RETURNING *",
    ).get(versionId, key, fingerprint, time, joinProfiles(actor.profiles));
    const ack = toAck(row!);
    touchArtifact(db, version.artifact, time);
    appendAuditEntry(db, { action: "warning_ack", subjectId: `ack:${ack.id}`, projectId }, actor);
    return ack;
  });
}

const toAck = (row: Row): WarningAck => ({
  id: integer(row.id),
  versionId: text(row.version_id),
  key: text(row.key),
  fingerprint: text(row.fingerprint),
  ackedAt: text(row.acked_at),
  profiles: splitWorkProfiles(text(row.profiles)),
});
