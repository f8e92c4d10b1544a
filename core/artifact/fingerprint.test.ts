/*
 * Pins the serialised text and the hashes to literal values, so a change in sorting, escaping or
 * hashing that would orphan stored identities fails here.
 */
import { expect, test } from "vitest";
import { choice } from "../testing/exam.ts";
import { canonicalJson, fingerprintOf, gateReportId, questionFingerprint } from "./fingerprint.ts";

test("stored identities keep their values, whatever the order of the members", () => {
  const record = { b: null, c: undefined, a: [1, "đ\n"] };
  expect(canonicalJson(record)).toBe('{"a":[1,"đ\\n"],"b":null}');
  expect(fingerprintOf(record)).toBe("a9643d3d");
  // Its hash has only seven significant hexadecimal digits, so this value also holds the zero
  // padding to eight.
  expect(fingerprintOf(658)).toBe("02a35324");
  expect(gateReportId(record)).toBe("9f2a39f50015454350af542a086f6ddffffac5a7b74034f5e71d53471d9d03cd");
});

test("a question's fingerprint follows its content, not its number", () => {
  expect(questionFingerprint(choice("q3"))).toBe(questionFingerprint(choice("q7")));
  expect(questionFingerprint(choice("q3"))).not.toBe(questionFingerprint(choice("q3", { dapAn: 1 })));
});
