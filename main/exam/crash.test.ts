/*
 * Kills a separate process in the middle of a regeneration, then opens its data folder from this
 * process to see what survived. Both sides use the same folder and the same development backend,
 * whose held verification call marks the moment to kill. The earlier version must keep its three
 * questions, and the retry must take the first step from the cache.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { JOB_KINDS } from "#core/ai/job-kinds.ts";
import { testFolder } from "#data/testing/store.ts";
import { startDevBackend } from "#dev/backend/server.ts";
import { AppPaths } from "../host/app-paths.ts";
import { editOf, testArtifacts } from "../testing/artifacts.ts";

test("a process killed in a regeneration loses no question, and its retry pays only for what was not answered", async () => {
  const paths = AppPaths(testFolder());
  const backend = await startDevBackend();
  onTestFinished(async () => void (await backend.close()));
  // The first verification is answered at once, so the hold below catches the second one.
  backend.next("k12.exam.verify", {});
  const secondCheck = backend.hold("k12.exam.verify");

  const program = join(import.meta.dirname, "../testing/exam-crash.ts");
  const child = spawn(process.execPath, [program, paths.userData, backend.url, backend.account.deviceToken], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  onTestFinished(() => void child.kill("SIGKILL"));
  const artifactId = String(await once(child.stdout, "data"));
  // Once this call has arrived, the questions are already answered and the check is still open,
  // which is the state the kill must leave behind.
  await secondCheck.arrived;
  child.kill("SIGKILL");
  await once(child, "exit");

  const { call, kit } = await testArtifacts({ inputs: { paths } });
  // The killed process could not close its own job, so the job is marked here before the exam is
  // read.
  kit.markInterrupted(JOB_KINDS);
  const found = await call("getExam", { artifactId });
  expect(found).toMatchObject({
    versions: [{ questions: 3 }],
    job: {
      status: "error",
      issue: { code: "CONNECTION_LOST" },
      steps: [{ status: "done" }, { status: "interrupted" }],
    },
  });

  const { jobId } = await call("startExamJob", { ...editOf(found), regenerate: true, retry: true });
  await kit.settled(jobId);
  expect(await call("getExam", { artifactId })).toMatchObject({
    versions: [{ source: "regenerated", questions: 3 }, { questions: 3 }],
    job: { status: "done", steps: [{ cacheUsed: true }, { cacheUsed: false }] },
  });
}, 60_000);
