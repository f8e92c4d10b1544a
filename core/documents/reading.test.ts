/*
 * Checks what the schemas of a reading refuse by their own rules: id patterns, a refinement across
 * two fields, and the value types of a node's props.
 */
import { expect, test } from "vitest";
import { BlockId, ChunkCheck, DocumentNode, SectionId } from "./reading.ts";

const doc = "0a1b2c3d-0000-0000-0000-00000000000f";

// The patterns bound digits, not page numbers: three for a page, five for a block, so p1000 and
// b123456 fail. Hex digits must be in lower case.
test.each([
  [BlockId, `${doc}:p300:b99999`, true],
  [BlockId, `${doc.toUpperCase()}:p1:b1`, false],
  [BlockId, `${doc}:p1000:b1`, false],
  [BlockId, `${doc}:p1:b123456`, false],
  [BlockId, `${doc}:s1`, false],
  [SectionId, `${doc}:s1`, true],
  [SectionId, `${doc}:n1`, false],
])("the ids of a reading name their document and their kind: %#", (schema, id, ok) => {
  expect(schema.safeParse(id).success).toBe(ok);
});

test("a chunk check cannot pass with violations, and can fail without any", () => {
  const failed = { chunks: 0, pass: false, violations: 0, blocks: [] };
  expect(ChunkCheck.safeParse(failed).success).toBe(true);
  expect(ChunkCheck.safeParse({ ...failed, pass: true, violations: 1 }).error?.issues).toMatchObject([
    { path: ["pass"], message: "pass cần violations bằng 0" },
  ]);
});

// Null passes beside strings, numbers and booleans; a list is refused even when empty.
test("the props of a node are plain values", () => {
  const node = { id: `${doc}:n1`, kind: "term", label: "hàm số", evidence: [] };
  expect(DocumentNode.safeParse({ ...node, props: { external: true, unit: null, number: "1.2" } }).success).toBe(true);
  expect(DocumentNode.safeParse({ ...node, props: { titles: [] } }).success).toBe(false);
});
