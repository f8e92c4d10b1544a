/*
 * Runs the exam commands against a test store and checks both what they answer and what they leave
 * behind. The tests start from an exam made either by createExam or by testExam, whose run()
 * generates the bank. Edits are chained: each command needs the version and revision that editOf
 * or versionOf takes from an earlier view, so a view kept from before a change also serves as the
 * stale case. A refused command is compared by its code, followed by the field where there is one.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ExamQuestion } from "#core/exam/questions.ts";
import { matrixOf, withEssays } from "#core/testing/exam.ts";
import { insertProject, updateProjectArchived } from "#data/projects/records.ts";
import { testFolder } from "#data/testing/store.ts";
import { auditActor } from "../host/app-core.ts";
import type { ShellServices } from "../host/shell-services.ts";
import { editOf, testArtifacts, versionOf } from "../testing/artifacts.ts";
import { testExam } from "../testing/exam.ts";

/** q1 and q2 are multiple-choice questions, q3 and q4 essays. */
const MIXED = { ...withEssays(2), matrix: matrixOf([2, 1, 0, 0], [0, 1, 0, 0]) };

test("an exam from the assistant's card has the curriculum's topics, in a project of its own", async () => {
  const { call, refusal, core, topics } = await testArtifacts();
  const prefill = { mon: "vatly" as const, lop: 10, chuong: [2], loaiDe: "kt15" as const };
  const { artifactId, projectId } = await call("createExam", { projectId: null, prefill, from: "assistant" });
  const { project, model, stamp } = await call("getExam", { artifactId });
  expect(topics).toEqual(["exams", "projects"]);
  expect([project.name, stamp.length, model.setup.matrix.length > 0]).toEqual(["Vật lý 10 · Đề kiểm tra", 1, true]);
  expect(model.prefilled).toEqual(["mon", "lop", "chuong", "loaiDe"]);

  // An empty object does not parse as an exam model. Opening the exam therefore fails, while the
  // list still shows its row, with 0 questions, because the title is stored apart from the model.
  core.store.db().exec("UPDATE artifact_version SET model_json = '{}'");
  expect(await refusal("getExam", { artifactId })).toBe("STORE_FAILED");
  expect((await call("listExams", { projectId })).rows).toMatchObject([
    { title: "Kiểm tra 15 phút · Vật lý 10", questions: 0 },
  ]);

  // A project of level "course" takes no exam, so naming one is refused rather than answered with
  // a new project.
  const course = insertProject(core.store.db(), { level: "course", name: "Giải tích" }, auditActor(core, "course"));
  expect(await refusal("createExam", { projectId: course.id, prefill, from: "dialog" })).toBe("EXAM_INVALID project");
});

test("edits that would break the bank are refused, and change nothing", async () => {
  const { run, call, refusal, view, topics } = await testExam(MIXED);
  const exam = await run();
  const edit = editOf(exam);
  const { setup, questions } = exam.model;
  const [q1, , q3] = questions as [ExamQuestion, ExamQuestion, ExamQuestion];
  const points = (...shares: [string, number][]) =>
    refusal("setEssayPoints", { ...edit, points: shares.map(([id, diem]) => ({ id, diem })) });
  // Generating the bank has announced changes already. The array is emptied in place, so that
  // whatever it holds at the end comes from the refused edits.
  topics.length = 0;

  // In order: another grade than the questions were written for, a matrix without its first row,
  // an essay under the id of a multiple-choice question, a row that the matrix lacks, a figure
  // that was not there, and a revision that has passed.
  expect([
    await refusal("saveExamSetup", { ...edit, setup: { ...setup, lop: 11 } }),
    await refusal("saveExamSetup", { ...edit, setup: { ...setup, matrix: setup.matrix.slice(1) } }),
    await refusal("saveQuestion", { ...edit, question: { ...q3, id: "q1" } }),
    await refusal("saveQuestion", { ...edit, question: { ...q1, row: "f9" } }),
    await refusal("saveQuestion", { ...edit, question: { ...q1, hinh: { kieu: "bang", dong: [["mới"]], moTa: "" } } }),
    await refusal("saveQuestion", { ...edit, revision: edit.revision - 1, question: q1 }),
  ]).toEqual([
    "EXAM_INVALID matrix",
    "EXAM_INVALID matrix",
    "EXAM_INVALID question",
    "EXAM_INVALID question",
    "INVALID_INPUT question.hinh",
    "VERSION_STALE",
  ]);
  // The essays share 300 points. The first try leaves out q4; the second names q3 twice, so q4
  // still gets 0; the third gives q4 an open 0; the last adds up to 200 only.
  const badPoints = [
    await points(["q3", 300]),
    await points(["q3", 150], ["q3", 150]),
    await points(["q3", 300], ["q4", 0]),
    await points(["q3", 100], ["q4", 100]),
  ];
  // The set folds four equal codes into one, so a single different answer among them would show.
  expect(new Set(badPoints)).toEqual(new Set(["EXAM_INVALID diem"]));
  expect([await view(), topics]).toEqual([exam, []]);

  // 100 + 200 makes 300, and the shares are matched by id, so naming q4 before q3 does no harm.
  await points(["q4", 100], ["q3", 200]);
  // The question is sent with 1 point, but saving it keeps the 200 set just before; only the new
  // text gets through.
  const question = { ...q3, deBai: "Đề mới", diem: 1 };
  const saved = await call("saveQuestion", { ...editOf(await view()), question });
  expect(saved.model.questions[2]).toEqual({ ...question, diem: 200 });
});

test("a warning is acknowledged, the exam approved, and the next edit becomes a new draft", async () => {
  const { run, call, refusal, view, core, projectId } = await testExam(MIXED);
  expect(await refusal("approveExam", editOf(await view()))).toBe("APPROVAL_BLOCKED");
  const generated = await run();
  // Without its yccdMa the question raises the warning anchor_missing:q1, which holds up the
  // approval until it is acknowledged.
  const question = { ...generated.model.questions[0]!, yccdMa: null };
  const warned = await call("saveQuestion", { ...editOf(generated), question });
  const ack = { ...versionOf(warned), key: "anchor_missing:q1", fingerprint: warned.fingerprints.q1! };
  // The warning is still open; q2 has no such warning; and the last fingerprint belongs to q1 as
  // it was before the edit, so it would acknowledge a text that is no longer there.
  expect([
    await refusal("approveExam", editOf(warned)),
    await refusal("ackWarning", { ...ack, key: "anchor_missing:q2" }),
    await refusal("ackWarning", { ...ack, fingerprint: generated.fingerprints.q1! }),
  ]).toEqual(["APPROVAL_BLOCKED", "EXAM_INVALID key", "VERSION_STALE"]);

  // The approval takes its reference from the view that the acknowledgement answers with, not from
  // `warned`, which was read earlier.
  const approved = await call("approveExam", editOf(await call("ackWarning", ack)));
  expect(approved.export).toEqual({ clean: true, reasons: [], blocking: 0 });
  expect(await refusal("ackWarning", ack)).toBe("VERSION_APPROVED");

  // Editing the approved version leaves it as it is and opens version 2, where the warning counts
  // as unacknowledged again. The title follows the new loaiDe.
  const fork = await call("saveExamSetup", {
    ...editOf(approved),
    setup: { ...approved.model.setup, loaiDe: "cuoi_ky" },
  });
  expect(fork).toMatchObject({
    artifact: { title: "Cuối học kỳ · Toán 10" },
    version: { seq: 2, source: "edited", revision: 1 },
    gates: { unackedWarnings: 1 },
  });
  expect(await call("getExam", versionOf(approved))).toMatchObject({ readOnly: true, model: approved.model });
  // A newer version exists now, so the approved one can be read but no longer edited.
  expect(await refusal("saveQuestion", { ...editOf(approved), question })).toBe("VERSION_STALE");

  // The fork is the current draft and its reference is fresh, so only the archived project can be
  // the cause of this refusal.
  updateProjectArchived(core.store.db(), projectId, true, auditActor(core, "k12"));
  expect(await refusal("saveQuestion", { ...editOf(fork), question })).toBe("PROJECT_ARCHIVED");
});

test("the matrix file is written where the teacher says, or not at all", async () => {
  const folder = testFolder();
  // One choice for each call: a new file, a cancelled dialog, and a path below the file that the
  // first call wrote. The last must fail because a file cannot serve as a folder, so the order
  // matters.
  const choices = [join(folder, "ma-tran.csv"), null, join(folder, "ma-tran.csv", "bên trong.csv")];
  const shell = { showSaveDialog: async () => choices.shift() } as unknown as ShellServices;
  const { call, refusal } = await testArtifacts({ inputs: { shell } });
  // The text begins with a byte order mark, and the comparison below proves that it reaches the
  // file.
  const text = "\ufeffChủ đề";
  expect(await call("saveMatrixCsv", { text })).toEqual({ saved: true, fileName: "ma-tran.csv" });
  expect(readFileSync(join(folder, "ma-tran.csv"), "utf8")).toBe(text);
  expect(await call("saveMatrixCsv", { text })).toEqual({ saved: false, fileName: null });
  expect(await refusal("saveMatrixCsv", { text })).toBe("EXPORT_FAILED file");
});

test("without the curriculum any exam can be written from typed topics, but none approved", async () => {
  const { call, refusal, run } = await testExam(MIXED, { standardsRoot: testFolder() });
  const { subjects, standards } = await call("listExamSubjects", {});
  // The subjects and their grades do not depend on the package: 13 subjects with 12 grades each
  // are offered without it.
  expect([standards.status, subjects.map(({ grades }) => grades.length)]).toEqual(["missing", Array(13).fill(12)]);
  expect(await call("getCurriculum", { mon: "toan", lop: 10 })).toEqual({ chapters: [] });

  // Chapter 1 cannot be looked up without a curriculum, so it is dropped from the setup and is not
  // listed as prefilled either.
  const prefill = { mon: "toan" as const, lop: 10, chuong: [1] };
  const { artifactId } = await call("createExam", { projectId: null, prefill, from: "assistant" });
  expect((await call("getExam", { artifactId })).model).toMatchObject({
    setup: { chuong: [], matrix: [] },
    prefilled: ["mon", "lop"],
  });

  // Generation needs no curriculum, but the version carries no stamp of one, and that shows up as
  // stamp_missing among the violations.
  const exam = await run();
  expect([exam.model.questions.length, exam.stamp, exam.export.reasons]).toEqual([4, [], ["not_approved", "blocking"]]);
  expect(exam.gates.violations.map(({ kind }) => kind)).toEqual(["unapproved", "stamp_missing"]);
  expect(await refusal("approveExam", editOf(exam))).toBe("APPROVAL_BLOCKED");
});
