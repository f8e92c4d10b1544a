/*
 * Checks the curriculum package from three sides: how its state is loaded, kept and recorded,
 * whether its suggested counts fit a test, and which paths its reader opens. The damaged states
 * are made in a copy below a test folder, so the shipped package is only read. The steps of the
 * first test build on each other, from missing through valid to broken.
 */
import { cpSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { sum } from "#core/base/lists.ts";
import { chaptersOf } from "#core/exam/curriculum.ts";
import { testFolder } from "#data/testing/store.ts";
import { testCore } from "../testing/core.ts";
import { StandardsPack, standardsFileReader, standardsRoot } from "./standards-pack.ts";

const clock = () => new Date("2026-03-01T00:00:00Z");
const shipped = standardsRoot({ isPackaged: false });

test("the curriculum that ships is whole; a damaged one is told, recorded, and offers nothing", () => {
  const core = testCore({ clock });
  const root = testFolder();
  const pack = StandardsPack({ core, root });
  const missing = { code: "gdpt2018", status: "missing", version: null, checksum: null, filesChecked: 0 };
  expect(pack.get()).toMatchObject({ view: { ...missing, checkedAt: "2026-03-01T00:00:00.000Z" }, stamp: null });

  // The files are there now, but `get` still answers from memory; only `reload` looks at the
  // folder again.
  cpSync(join(shipped, "gdpt2018"), join(root, "gdpt2018"), { recursive: true });
  expect(pack.get().view.status).toBe("missing");
  const { view, stamp, subjects } = pack.reload();
  expect(view).toMatchObject({ status: "valid", filesChecked: 13, version: stamp?.version, checksum: stamp?.checksum });
  expect(chaptersOf(subjects.get("toan"), 10)[2]?.topics[1]?.yccd).toHaveLength(3);

  // The manifest is untouched, so the broken package still has a version to record. The subjects
  // go away as a whole, not just the damaged one.
  writeFileSync(join(root, "gdpt2018/subjects/toan.json"), "{}");
  expect(pack.reload()).toMatchObject({
    view: { status: "broken", filesChecked: 13 },
    stamp: null,
    subjects: new Map(),
  });
  // One row in all: the missing package had no manifest and left no record, and the broken state
  // replaced the valid one under the same code.
  const recorded = core.store.db().prepare("SELECT code, version, status, files_checked FROM standards_pack").all();
  expect(recorded).toEqual([{ code: "gdpt2018", version: stamp?.version, status: "broken", files_checked: 13 }]);
});

test("the counts that a chapter suggests make one test, with a question on every topic", () => {
  const { subjects } = StandardsPack({ core: testCore({ clock }), root: shipped }).get();
  const grades = [...subjects.values()].flatMap((subject) => subject.grades);
  const unfit = grades.flatMap(({ grade, chapters }) =>
    chapters.filter(({ topics }) => {
      const counts = topics.map(({ hint }) => sum(hint));
      // The suggestions add up to 10 questions through grade 5 and to 20 above it, or to one for
      // each topic where there are more: 23 topics in grade 8 need 23.
      return counts.includes(0) || sum(counts) !== Math.max(grade <= 5 ? 10 : 20, topics.length);
    }),
  );
  // The first value keeps an empty curriculum from passing, and the names tell which chapters do
  // not fit.
  expect([grades.length > 0, unfit.map(({ name }) => name)]).toEqual([true, []]);
});

test("a package reads nothing outside its folder", () => {
  const read = standardsFileReader(join(shipped, "gdpt2018"));
  expect(read("MANIFEST.json")).toContain("gdpt2018");
  // The first path leaves the folder and comes back, so it is read. An absolute path replaces the
  // root, and the empty one is the folder itself, not something below it; both give null, like the
  // second.
  for (const path of ["../gdpt2018/MANIFEST.json", "../../exam/curriculum.ts", "/etc/hostname", ""]) {
    expect([path, read(path)]).toEqual([path, path.startsWith("../gdpt2018") ? expect.any(String) : null]);
  }
});
