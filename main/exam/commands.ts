/*
 * Answers exam requests by passing them on to the exam service, the job service or the teaching
 * standards, with the handlers grouped into two tables that go through wrapCommands. The standards
 * are fetched again on each request that needs them. Saving the matrix as CSV is carried out here
 * instead: it asks for a path, writes the text and reports the file name.
 */
import { basename } from "node:path";
import { CodedError } from "#core/base/coded-error.ts";
import { range } from "#core/base/lists.ts";
import { SUBJECT_NAMES, SUBJECTS } from "#core/base/subjects.ts";
import { chaptersOf, listSubjects } from "#core/exam/curriculum.ts";
import { writeFileAtomicAsync } from "#data/base/disk.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import type { AppCore } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";
import { recordDiag } from "../host/diagnostics.ts";
import type { ExamJobs } from "./jobs.ts";
import type { ExamService } from "./service.ts";

/** Without a curriculum the teacher can still make any exam, from topics of their own. */
const everySubject = () =>
  SUBJECTS.map((code) => ({ code, name: SUBJECT_NAMES[code], grades: range(12).map((below) => below + 1) }));

export const examCommands = ({ core, standards, exams }: ArtifactContext & { exams: ExamService }) =>
  wrapCommands({
    listExamSubjects() {
      const { view, subjects } = standards.get();
      // Any status other than "valid" brings in the full subject list. The view goes along with
      // the reply, so the caller can tell which of the two it got.
      return { subjects: view.status === "valid" ? listSubjects(subjects) : everySubject(), standards: view };
    },
    getCurriculum: ({ mon, lop }) => ({ chapters: [...chaptersOf(standards.get().subjects.get(mon), lop)] }),
    createExam: exams.create,
    listExams: ({ projectId }) => ({ rows: exams.list(projectId) }),
    getExam: ({ artifactId, versionId }) => exams.view(artifactId, versionId),
    saveExamSetup: exams.saveSetup,
    saveQuestion: exams.saveQuestion,
    setEssayPoints: exams.setEssayPoints,
    ackWarning: exams.ack,
    approveExam: exams.approve,
    saveMatrixCsv: ({ text }) => saveMatrixCsv(core, text),
  });

export const examJobCommands = ({ examJobs }: { examJobs: ExamJobs }) =>
  wrapCommands({
    estimateExamJob: examJobs.estimate,
    startExamJob: examJobs.start,
    cancelExamJob: ({ jobId }) => ({ cancelled: examJobs.cancel(jobId) }),
  });

async function saveMatrixCsv(core: AppCore, text: string) {
  const path = await core.shell.showSaveDialog({
    defaultName: "lessora-ma-tran.csv",
    filterName: "CSV",
    extensions: ["csv"],
  });
  // A dialog closed without a choice is an ordinary answer, not an error, and nothing is written.
  if (path === null) return { saved: false, fileName: null };
  try {
    await writeFileAtomicAsync(path, text);
  } catch (error) {
    // The underlying error stays in the diagnostics, since the coded error thrown next names just
    // the field. A failure of the dialog itself happens before the try and is not converted.
    recordDiag(core, { area: "exam", step: "export", error });
    throw new CodedError("EXPORT_FAILED", { field: "file" });
  }
  return { saved: true, fileName: basename(path) };
}
