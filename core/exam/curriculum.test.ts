/*
 * Builds small curriculum packages in memory, as maps from path to text, and runs the package
 * check on them. The base package is sound, with real hashes and a real checksum, so each damaged
 * case differs from it in a chosen way and shows which reason the check reports. The remaining
 * tests cover the outline reader and compare the committed files with what their outlines
 * generate.
 */
import { expect, test } from "vitest";
import { buildPackage, readOutline } from "#dev/curriculum.ts";
import { hashers } from "#main/exam/standards-pack.ts";
import type { CurriculumManifest } from "./curriculum.ts";
import { chaptersOf, checkCurriculumPackage, curriculumChecksum, hasCurriculum, listSubjects } from "./curriculum.ts";

const outline = `# Toán 10

## Mệnh đề

### Mệnh đề phủ định
NB 4, TH 3, VD 2, VDC 0
- Lập được mệnh đề phủ định
`;

/** A small package of the given subject files; `change` spoils the manifest before it is written. */
function packageOf(files: Record<string, unknown>, change: (manifest: CurriculumManifest) => unknown = (m) => m) {
  const texts = new Map(Object.entries(files).map(([path, file]) => [path, JSON.stringify(file)]));
  // Entries keep the key order of `files` and are not sorted here, so a caller that passes toan
  // before hoahoc gets a manifest that breaks the ascending order of paths.
  const entries = [...texts].map(([path, text]) => ({
    path,
    sha256: hashers.sha256(text),
    bytes: hashers.bytes(text),
  }));
  const checksum = curriculumChecksum(entries, hashers);
  const manifest = { format: 1, code: "gdpt2018", version: "1", source: "x", files: entries, checksum } as const;
  // The change comes after the checksum was computed, so a spoilt manifest field is not covered up
  // by a matching sum.
  texts.set("MANIFEST.json", JSON.stringify(change(manifest)));
  return texts;
}
const check = (texts: Map<string, string>) => checkCurriculumPackage((path) => texts.get(path) ?? null, hashers);

const toan = {
  format: 1,
  code: "toan",
  name: "Toán",
  grades: [
    { grade: 10, chapters: readOutline(outline, "toan", 10) },
    { grade: 11, chapters: [] },
  ],
};
const hoahoc = { format: 1, code: "hoahoc", name: "Hóa học", grades: [] };
const paths = { "subjects/hoahoc.json": hoahoc, "subjects/toan.json": toan };
/**
 * Works on a clone because `toan` is shared by the other cases. Hashes are taken after the change,
 * so they match the spoilt content and only the schema check can refuse it.
 */
const spoilt = (change: (file: typeof toan) => void) => {
  const file = structuredClone(toan);
  change(file);
  return packageOf({ "subjects/toan.json": file });
};
const without = (texts: Map<string, string>, path: string) => {
  texts.delete(path);
  return texts;
};

test("a sound package offers the grades that have content", () => {
  const result = check(packageOf(paths));
  if (result.status !== "valid") throw new Error(JSON.stringify(result));
  // The order is that of `SUBJECTS`, not of the paths. Grade 11 has no chapters and drops out,
  // while a subject without any grades is still listed.
  expect(listSubjects(result.subjects)).toEqual([
    { code: "toan", name: "Toán", grades: [10] },
    { code: "hoahoc", name: "Hóa học", grades: [] },
  ]);
  expect(chaptersOf(result.subjects.get("toan"), 10)[0]?.topics[0]).toMatchObject({ key: "c1t1", hint: [4, 3, 2, 0] });
  expect(hasCurriculum({ mon: "toan", lop: 11 }, result.subjects)).toBe(false);
});

// A missing file is not counted as checked: with hoahoc gone and toan altered, the first problem
// stays "missing_file" and `filesChecked` is 1.
test.each([
  ["no manifest", new Map(), { status: "missing", filesChecked: 0 }],
  ["no JSON", new Map([["MANIFEST.json", "{"]]), { reason: "manifest", manifest: null, filesChecked: 0 }],
  ["not sorted", packageOf({ "subjects/toan.json": toan, "subjects/hoahoc.json": hoahoc }), { reason: "manifest" }],
  ["outside the folder", packageOf({ "subjects/../toan.json": toan }), { reason: "manifest" }],
  [
    "the earlier of two problems",
    without(packageOf(paths), "subjects/hoahoc.json").set("subjects/toan.json", "{}"),
    { reason: "missing_file", filesChecked: 1 },
  ],
  ["tampered", packageOf(paths).set("subjects/hoahoc.json", "{}"), { reason: "hash", filesChecked: 2 }],
  ["wrong sum", packageOf(paths, (m) => ({ ...m, checksum: "0".repeat(64) })), { reason: "checksum" }],
  ["another subject's path", packageOf({ "subjects/vatly.json": toan }), { reason: "schema" }],
  ["a wrong name", spoilt((file) => Object.assign(file, { name: "Toán học" })), { reason: "schema" }],
  [
    "a skipped chapter",
    spoilt((file) => Object.assign(file.grades[0]!.chapters[0]!, { index: 2 })),
    { reason: "schema" },
  ],
  [
    "a wrong outcome code",
    spoilt((file) => Object.assign(file.grades[0]!.chapters[0]!.topics[0]!.yccd[0]!, { ma: "toan.10.1.1.2" })),
    { reason: "schema" },
  ],
])("a package with %s is told apart", (_, texts, expected) => {
  expect(check(texts)).toMatchObject(expected);
});

test("an outline with a slip is refused with its line", () => {
  expect(() => readOutline(outline.replace("- Lập", "Lập"), "toan", 10)).toThrow("toan/10.md, line 7");
});

test("the committed package is what its outlines give", async () => {
  const { readFileSync } = await import("node:fs");
  for (const [path, text] of buildPackage()) {
    const committed = readFileSync(new URL(`../standards/gdpt2018/${path}`, import.meta.url), "utf8");
    // Compares to a boolean so that a failure shows the message instead of a diff of two whole
    // files.
    expect(committed === text, `${path} is stale: run "npm run curriculum"`).toBe(true);
  }
});
