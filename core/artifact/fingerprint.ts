/**
 * Identities of records that do not depend on the order of their members. They are stored with acknowledgements,
 * reviews and approvals, and both processes compute them: they can never change.
 */
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { isRecord } from "../base/values.ts";

const utf8 = new TextEncoder();

/** JSON without blanks, the members of records sorted by key in UTF-16 order. An undefined member is no member. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(",")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`);
  return `{${members.join(",")}}`;
}

/** They have the same canonical JSON. What both share is not looked into: an edit is as quick to find in a long text. */
export function sameData(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((item, at) => sameData(item, b[at]));
  if (!isRecord(a) || !isRecord(b)) return false;
  return Object.keys({ ...a, ...b }).every((key) => sameData(a[key], b[key]));
}

const FNV_OFFSET_BASIS = 2_166_136_261;
const FNV_PRIME = 16_777_619;

/** FNV-1a of bytes or wider units, as an unsigned 32-bit integer. */
export function fnv1a32OfUnits(units: Uint8Array | Uint16Array) {
  let hash = FNV_OFFSET_BASIS;
  for (let at = 0; at < units.length; at += 1) hash = Math.imul(hash ^ units[at]!, FNV_PRIME);
  return hash >>> 0;
}

/** FNV-1a of the text's UTF-8 bytes. */
export const fnv1a32 = (text: string) => fnv1a32OfUnits(utf8.encode(text));

/** Eight hexadecimal digits that tell whether a record is still what it was. */
export const fingerprintOf = (record: unknown) => fnv1a32(canonicalJson(record)).toString(16).padStart(8, "0");

/** Without its id, so that a question keeps its acknowledgements whatever its number. */
export const questionFingerprint = <Question extends { id: string }>({ id: _id, ...content }: Question) =>
  fingerprintOf(content);

/** Reports are never stored; approvals and gate runs record this instead. */
export const gateReportId = (report: object) => bytesToHex(sha256(utf8.encode(canonicalJson(report))));
