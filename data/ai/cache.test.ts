/*
 * Checks the canonical JSON from which content hashes are made, then the answer cache that is
 * keyed by such hashes. The tables fix the exact text for accepted values and the error for
 * refused ones. The last test needs a real project in a fresh store, because writing an answer
 * looks its project up.
 */
import { expect, test } from "vitest";
import { contentHashOf, strictCanonicalJson } from "../base/canonical-json.ts";
import { insertProject } from "../projects/records.ts";
import { testStore } from "../testing/store.ts";
import { findAiCache, putAiCache } from "./cache.ts";

/**
 * Shared but not circular: meeting the same object twice must pass, while `itself` below must
 * fail.
 */
const twice = { x: 1 };

test.each([
  [
    "members by key, upper case first",
    { b: 1, a: [true, null, "x\n"], B: {} },
    '{"B":{},"a":[true,null,"x\\n"],"b":1}',
  ],
  ["numbers", [1.0, 0.5, 1e21, 0.0000001, -0, 1.23e-18, 100, -12.25], "[1,0.5,1e+21,1e-7,0,1.23e-18,100,-12.25]"],
  ["texts", 'đ/\u0001\u007f\u2028\ud800"\\\t', '"đ/\\u0001\u007f\u2028\\ud800\\"\\\\\\t"'],
  ["one record in two places", [twice, twice], '[{"x":1},{"x":1}]'],
])("canonical JSON: %s", (_, value, expected) => {
  expect(strictCanonicalJson(value)).toBe(expected);
});

/**
 * The list holds an object that holds the list, so the cycle closes only at the second level.
 */
const itself: unknown[] = [];
itself.push({ itself });

test.each([
  ["a number that is not finite", { n: Number.NaN }],
  ["a missing value", { n: undefined }],
  ["a hole in a list", new Array(1)],
  ["a date", new Date(0)],
  ["bytes", new Uint8Array(1)],
  ["a value that contains itself", itself],
])("canonical JSON refuses %s", (_, value) => {
  expect(() => strictCanonicalJson(value)).toThrow("invalid input: input");
});

test("an answer is found again by what was asked, in the same project", () => {
  const db = testStore();
  const at = new Date("2026-01-05T07:08:09.500Z");
  const { id } = insertProject(db, { level: "k12", name: "Toán" }, { at, profiles: ["GVPT"] });
  const contentHash = contentHashOf({ a: 1, b: "đ" });
  // The order of members must not change the hash, or the same question would miss its stored
  // answer.
  expect(contentHashOf({ b: "đ", a: 1 })).toBe(contentHash);
  const key = { projectId: id, skillId: "k12.exam.items", contentHash, promptVersion: "a".repeat(64) };

  expect(findAiCache(db, key)).toBeNull();
  expect(putAiCache(db, key, { result: 1 }, at)).toBe(true);
  putAiCache(db, key, { result: { b: 2, a: null } }, at);
  expect(findAiCache(db, key)).toEqual({ result: { b: 2, a: null } });

  // JSON.stringify would silently drop this member, so the write has to refuse it.
  expect(() => putAiCache(db, key, { result: { n: undefined } }, at)).toThrow("invalid input: result");
  expect(() => findAiCache(db, { ...key, projectId: "x", skillId: "K12" })).toThrow(
    "invalid input: projectId, skillId",
  );
  // Thirty-six zeros fit the id pattern, so the error comes from the project lookup and not from
  // the field check.
  const gone = { ...key, projectId: "0".repeat(36) };
  expect(() => putAiCache(db, gone, { result: 1 }, at)).toThrow(`project ${gone.projectId} not found`);
});
