/*
 * Writes entries through a `DiagnosticsLog` with a fixed clock and reads the files back from disk.
 * One test compares whole lines as text; the other fills a log to its exact limit to follow the
 * rotation, then blocks the renaming to see where growth ends.
 */
import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { CodedError } from "#core/base/coded-error.ts";
import { StaleRevisionError } from "#data/base/errors.ts";
import { testFolder } from "#data/testing/store.ts";
import { type DiagEntry, DiagnosticsLog } from "./diagnostics.ts";

const now = () => new Date("2026-03-01T02:03:04.005Z");

function testLog(maxBytes?: number) {
  const folder = join(testFolder(), "logs");
  const file = join(folder, "diagnostics.log");
  const { record } = DiagnosticsLog({ file, appVersion: "1.2.3", platform: "freebsd", now, maxBytes });
  return { file, rotated: join(folder, "diagnostics.1.log"), record };
}

const named = (name: string) => Object.assign(new Error("của cô Lan"), { name });

test.each<[string, DiagEntry, object]>([
  [
    "an error of the store has a code in small letters, which is left out",
    { area: "command", step: "getProject", error: new StaleRevisionError("v", 1, 2) },
    { area: "command", step: "getProject", errorName: "StaleRevisionError" },
  ],
  [
    "a given code holds over the error's",
    {
      area: "jobkit",
      step: "run",
      jobId: "j:1",
      skillId: "k12.exam",
      code: "AI_REFUSED",
      error: new CodedError("NOT_FOUND"),
    },
    { area: "jobkit", step: "run", jobId: "j:1", skillId: "k12.exam", errorName: "CodedError", code: "AI_REFUSED" },
  ],
  [
    "what could be a sentence is not written",
    { area: "cô Lan", step: "", jobId: "x".repeat(81), code: "Lan", error: named("Lỗi của Lan") },
    { area: "unknown", step: "unknown", errorName: "Error" },
  ],
  [
    "a thrown text tells only that it is one",
    { area: "a", step: "b", error: "Lan" },
    { area: "a", step: "b", errorName: "string" },
  ],
])("%s", (_, entry, expected) => {
  const log = testLog();
  log.record(entry);
  // `JSON.stringify` drops undefined fields, so a rejected value leaves no key. The comparison is
  // of text, so the keys must stand in the order in which the log writes them.
  const line = JSON.stringify({ at: "2026-03-01T02:03:04.005Z", ...expected, app: "1.2.3", os: "freebsd" });
  expect(readFileSync(log.file, "utf8")).toBe(`${line}\n`);
});

test("a full log is moved aside; one that cannot be moved grows to twice its size and no further", () => {
  const log = testLog(1000);
  const entry = { area: "a", step: "b" };
  log.record(entry);
  const line = readFileSync(log.file);
  // Filler and line together make exactly 1000 bytes, which still fits; the record after that is
  // the first to rotate.
  writeFileSync(log.file, "x".repeat(1000 - line.length));
  log.record(entry);
  expect(statSync(log.file).size).toBe(1000);
  log.record(entry);
  expect(readFileSync(log.file)).toEqual(line);
  expect(statSync(log.rotated).size).toBe(1000);

  const stuck = testLog(1000);
  // A file cannot be renamed onto a folder that has something in it, so each rotation fails.
  mkdirSync(join(stuck.rotated, "in the way"), { recursive: true });
  // A line has 85 bytes: at 23 lines, 1955 bytes, one more is let in; at 24, 2040 bytes, the log
  // is past 2000 and the rest are dropped.
  for (let i = 0; i < 100; i++) stuck.record(entry);
  expect(statSync(stuck.file).size).toBeGreaterThan(2000);
  expect(statSync(stuck.file).size).toBeLessThanOrEqual(2000 + line.length);
});
