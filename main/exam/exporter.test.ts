/*
 * Exports generated exams to a temporary desktop and examines what was printed, saved, recorded
 * and announced. Each test builds its own exam through generatedExam, then goes through the
 * commands: a draft as PDF, an approved exam as Word, and the cases that must leave no audit
 * entry. The fake desktop supplies the save dialog, the printed pages and the folder that the
 * files land in.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { expect, test, vi } from "vitest";
import { examSetup, matrixOf, withEssays } from "#core/testing/exam.ts";
import { listAuditEntries } from "#data/base/audit.ts";
import { updateProjectArchived } from "#data/projects/records.ts";
import { auditActor } from "../host/app-core.ts";
import { editOf, versionOf } from "../testing/artifacts.ts";
import { testExam } from "../testing/exam.ts";
import { exportDesktop } from "../testing/exports.ts";
import { packageParts } from "../testing/office-package.ts";

// Whichever test comes first also waits for the exam services, the typesetter and the PDF library to load.
vi.setConfig({ testTimeout: 120_000 });

async function generatedExam() {
  const desktop = exportDesktop();
  const header = { ...examSetup().header, truong: " THPT Huế " };
  // 18:00 UTC on 14 March is already 01:00 on 15 March in Vietnam, which is the day in the
  // expected file names.
  const inputs = { shell: desktop.shell, clock: () => new Date("2026-03-14T18:00:00Z") };
  // The matrix asks for 2 + 1 = 3 questions, with one essay besides. The spaces around the
  // school's name must be gone from the marks checked below.
  const app = await testExam({ ...withEssays(1), matrix: matrixOf([2, 1, 0, 0]), soMaDe: 2, header }, { inputs });
  const exam = await app.run();
  // A function rather than a list, so that each call reads the audit entries as they stand at that
  // point.
  const audited = () => listAuditEntries(app.core.store.db(), { actions: ["file_export"] }).map(({ detail }) => detail);
  return { ...app, desktop, exam, version: versionOf(exam), audited };
}

test("a draft is printed code by code with both marks, recorded, and shown in its folder", async () => {
  const { call, desktop, version, audited, topics } = await generatedExam();
  // Nothing has been stored yet, so the codes come from the setup: two of them, 101 and 102.
  expect(await call("getExamExport", version)).toMatchObject({ saved: false, parts: [101, 102, "answers", "matrix"] });
  const options = { soMaDe: 3, xaoCau: false, xaoDapAn: true };
  expect(await call("saveExamExportOptions", { ...version, options })).toMatchObject({
    saved: true,
    exportedWith: null,
  });
  // Saving the options has already announced a change. Emptying the list leaves just what the
  // export itself emits.
  topics.length = 0;

  const outcome = await call("exportExam", { ...version, format: "pdf", document: "codes" });
  const fileName = "de-toan-lop10-20260315.pdf";
  expect(outcome).toMatchObject({ fileName, watermark: true, reasons: ["not_approved"], pages: [2, 2, 2] });
  // Three codes of two pages each make one file of 6 pages.
  expect((await PDFDocument.load(readFileSync(join(desktop.folder, fileName)))).getPageCount()).toBe(6);
  const lastCode = desktop.printed.filter((page) => page.includes("Mã đề 103</title>"));
  // Each of the two pages of code 103 must carry two marks, one for the draft and one for the
  // school.
  expect(lastCode.map((page) => page.match(/>(?:VELMORA|THPT Huế)<\/div>/g)?.length)).toEqual([2, 2]);
  expect([audited(), topics]).toEqual([
    ["format=pdf,watermark=yes,reasons=not_approved,doc=codes,codes=3,shuffle=a"],
    ["exams"],
  ]);
  expect(await call("getExamExport", version)).toMatchObject({ exportedWith: options });
  expect(outcome.saved && (await call("revealExport", { exportId: outcome.exportId }))).toEqual({ shown: true });
});

test("an approved exam keeps only its school's mark, and can be exported from an archived project", async () => {
  const { call, core, desktop, exam, version, projectId } = await generatedExam();
  await call("approveExam", editOf(exam));
  // Archiving comes after the approval, so the preview and the export below both run on an
  // archived project.
  updateProjectArchived(core.store.db(), projectId, true, auditActor(core, "k12"));
  expect((await call("previewExam", { ...version, part: 102 })).watermark).toEqual({
    draft: false,
    school: "THPT Huế",
  });

  const outcome = await call("exportExam", { ...version, format: "docx", document: "answers" });
  expect(outcome).toMatchObject({ saved: true, watermark: false, reasons: [] });
  // Page counts come from the PDF printer, so a Word export has no such field at all, not even an
  // undefined one.
  expect(outcome).not.toHaveProperty("pages");
  const parts = packageParts(readFileSync(join(desktop.folder, "dap-an-toan-lop10-20260315.docx")));
  expect(parts["word/header1.xml"]!.match(/string="[^"]*"/g)).toEqual(['string="THPT Huế"']);
});

test("what is refused or called off leaves no record", async () => {
  const { call, refusal, desktop, exam, version, audited } = await generatedExam();
  const papers = { ...version, format: "pdf", document: "codes" } as const;
  // A null path stands for a dialog that was closed without a choice.
  desktop.showSaveDialog.mockResolvedValueOnce(null);
  expect(await call("exportExam", papers)).toEqual({ saved: false });
  desktop.printToPdf.mockRejectedValueOnce(new Error("no window"));
  expect(await refusal("exportExam", papers)).toBe("EXPORT_FAILED");

  const guide = "Thay x = 2 vào phương trình thì được kết quả.";
  // The essay's text and its marking guide are made identical, so the paper itself gives the
  // answer away and the guide check has to block.
  const question = { ...exam.model.questions.find((q) => q.loai === "tl")!, deBai: guide, huongDanCham: guide };
  const guideCheck = async () => (await call("getExamExport", version)).checks[2]!.result;
  expect(await guideCheck()).toBe("pass");
  await call("saveQuestion", { ...editOf(exam), question });
  // The first reading left its checks in the exporter's memory. This one sees "block" because the
  // edit gave the version a new revision, and with it a new key.
  expect(await guideCheck()).toBe("block");
  expect([
    await refusal("previewExam", { ...version, part: 103 }),
    await refusal("exportExam", { ...papers, document: "combined" }),
    await refusal("exportExam", papers),
  ]).toEqual(["EXAM_INVALID part", "EXAM_INVALID document", "EXPORT_FAILED no_answers"]);
  // The two dialogs belong to the export that was called off and the one whose printing failed.
  // The three refusals above came before any dialog.
  expect([desktop.showSaveDialog.mock.calls.length, audited()]).toEqual([2, []]);
});
