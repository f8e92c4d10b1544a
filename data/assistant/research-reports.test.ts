/*
 * Takes two saved research reports through insert, rename, listing, refused input, reading and
 * removal. All steps share one test database and the report inserted first, so their order
 * matters: the removal must come last. The input checks add no rows, because each refused call
 * throws.
 */
import { expect, test } from "vitest";
import { insertProject } from "../projects/records.ts";
import { testStore } from "../testing/store.ts";
import {
  findResearchReport,
  insertResearchReport,
  listProjectResearch,
  removeResearchReport,
  renameResearchReport,
} from "./research-reports.ts";

const at = new Date("2026-01-05T07:00:00Z");
const later = new Date("2026-01-05T08:00:00Z");

test("research reports are kept, renamed and removed in their project", () => {
  const db = testStore();
  const { id: projectId } = insertProject(db, { level: "k12", name: "Lớp 10A" }, { at, profiles: ["GVPT"] });
  const report = { tieuDe: "Hàm số", muc: [{ tieuDe: "Một", doan: ["Đoạn [1]"] }], nguon: [] };
  const input = { projectId, title: " Hàm số ", report, sourceMessageId: 7 };
  const first = insertResearchReport(db, { ...input, kieu: "de_cuong" }, at);
  expect(first).toMatchObject({ ...input, title: "Hàm số", kieu: "de_cuong", createdAt: at.toISOString() });
  const second = insertResearchReport(db, input, at);
  expect(second.kieu).toBe("nghien_cuu");

  // Both reports were inserted at the same time, so only the rename an hour later puts this one
  // first in the list; otherwise the random ids would decide.
  const renamed = renameResearchReport(db, first.id, "Mới", later);
  expect(renamed).toEqual({ ...first, title: "Mới", updatedAt: later.toISOString() });
  expect(listProjectResearch(db, projectId)).toEqual([renamed, second]);

  const insert = (fields: object) => () => insertResearchReport(db, { ...input, ...fields }, at);
  expect(insert({ title: "  " })).toThrow("input: title");
  expect(insert({ report: { ...report, muc: [] } })).toThrow("input: report");
  expect(insert({ kieu: "x" })).toThrow("input: kieu");
  expect(insert({ projectId: "none" })).toThrow("FOREIGN KEY");
  expect(() => renameResearchReport(db, "none", "Mới", at)).toThrow("input: id");

  // Writes a word that the insert would refuse. The report was "de_cuong" before, so getting
  // "nghen_cuu" back shows the fallback.
  db.exec("UPDATE research_report SET kieu = 'later_mode'");
  expect(findResearchReport(db, first.id)?.kieu).toBe("nghien_cuu");
  expect([removeResearchReport(db, first.id), removeResearchReport(db, first.id)]).toEqual([true, false]);
});
