/*
 * Records one curriculum package twice, a day apart, and checks that the second result replaces
 * the first while installedAt keeps the earlier time.
 */
import { expect, test } from "vitest";
import { testStore } from "../testing/store.ts";
import { recordStandardsPack } from "./standards-packs.ts";

test("a curriculum package keeps the time of its first check", () => {
  const db = testStore();
  const [first, second] = [new Date("2026-01-05T07:00:00Z"), new Date("2026-01-06T07:00:00Z")];
  const pack = { code: "gdpt2018", version: "1.0", checksum: "a".repeat(64), filesChecked: 9 };
  const check = { ...pack, status: "valid" as const, source: "bundled" as const };
  recordStandardsPack(db, check, first);
  expect(recordStandardsPack(db, { ...check, status: "broken", filesChecked: 8 }, second)).toEqual({
    ...check,
    status: "broken",
    filesChecked: 8,
    releasedOn: null,
    checkedAt: second.toISOString(),
    installedAt: first.toISOString(),
  });
  // Every member is wrong, and the error lists them all in one go instead of stopping at the
  // first.
  const bad = { code: "A", version: "", checksum: "", status: "missing", source: "web", filesChecked: -1 };
  expect(() => recordStandardsPack(db, bad as never, first)).toThrow(
    "input: code, version, checksum, status, source, filesChecked",
  );
});
