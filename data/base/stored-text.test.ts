/*
 * Pins down the exact text that the store writes and the messages of its refusals. The inputs sit
 * at the edges of what `toIsoTimestamp` and `joinProfiles` accept.
 */
import { expect, test } from "vitest";
import type { WorkProfile } from "#core/base/vocabularies.ts";
import { splitWorkProfiles } from "#core/base/vocabularies.ts";
import { InvalidInputError, StaleRevisionError } from "./errors.ts";
import { foldText, joinProfiles, toIsoTimestamp } from "./stored-text.ts";

test("refusals tell what was refused", () => {
  expect(new InvalidInputError(["seq", "attempt"])).toMatchObject({
    name: "InvalidInputError",
    message: "invalid input: seq, attempt",
    fields: ["seq", "attempt"],
  });
  expect(new StaleRevisionError("v1", 3, 5)).toMatchObject({
    code: "stale_revision",
    message: "version v1 is at revision 5, not 3",
    expected: 3,
    actual: 5,
  });
});

test("times", () => {
  expect(toIsoTimestamp(new Date(Date.UTC(2026, 0, 5, 7, 8, 9, 500)))).toBe("2026-01-05T07:08:09.500Z");
  // The year 10000 would get a sign and six digits and no longer sort as text. An invalid date has
  // NaN as its year, which fails both comparisons.
  for (const at of [new Date(Date.UTC(10000, 0)), new Date(Date.UTC(-1, 0)), new Date(Number.NaN), "2026" as never]) {
    expect(() => toIsoTimestamp(at)).toThrow("invalid input: at");
  }
});

test("work profiles", () => {
  expect(joinProfiles(["DBCL", "GVPT"])).toBe("GVPT,DBCL");
  for (const profiles of [[], ["GVPT", "GVPT"], ["ABC"]] as WorkProfile[][]) {
    expect(() => joinProfiles(profiles)).toThrow("invalid input: profiles");
  }
  // Reading is more lenient than writing: an unknown profile is dropped here, but refused by
  // `joinProfiles`.
  expect(splitWorkProfiles("GVPT,ABC")).toEqual(["GVPT"]);
});

test("folded text", () => {
  // Đ does not decompose into a letter and a mark, so it needs its own replacement.
  expect(foldText("ĐẠI SỐ lớp 10")).toBe("dai so lop 10");
});
