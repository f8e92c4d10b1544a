/** An exam with a setup of the test's choice, and the way to run its jobs. */
import type { ExamSetup } from "#core/exam/setup.ts";
import { examSetup } from "#core/testing/exam.ts";
import { editOf, testArtifacts } from "./artifacts.ts";

/**
 * Creates an exam by command, saves the given setup into it, and returns helpers that start a job,
 * wait until it settles and read the exam again.
 */
type JobChoice = { regenerate?: boolean; retry?: boolean; verifyOnly?: boolean };

export async function testExam(setup: Partial<ExamSetup>, options?: Parameters<typeof testArtifacts>[0]) {
  const app = await testArtifacts(options);
  const { artifactId, projectId } = await app.call("createExam", { projectId: null, prefill: null, from: "dialog" });
  const view = () => app.call("getExam", { artifactId });
  await app.call("saveExamSetup", { ...editOf(await view()), setup: examSetup(setup) });

  // `choice` comes last, so `{ regenerate: true }` replaces the default false, while `retry` and
  // `verifyOnly` are left out unless given. The view is read for each request to get the current
  // revision.
  const request = async (choice: JobChoice = {}) => ({ ...editOf(await view()), regenerate: false, ...choice });
  const start = async (choice?: JobChoice) => (await app.call("startExamJob", await request(choice))).jobId;
  const ended = (jobId: string) => app.kit.settled(jobId).then(view);
  return { ...app, projectId, view, request, start, ended, run: (choice?: JobChoice) => start(choice).then(ended) };
}
