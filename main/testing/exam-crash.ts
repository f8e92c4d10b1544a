/**
 * A process that has an exam written, then written again, and waits to be killed: `node exam-crash.ts <user data>
 * <backend's address> <token>`. It prints the exam's id. Started by the test of the exam job.
 */
import { setTimeout } from "node:timers/promises";
import type { ExamView } from "#core/exam/view.ts";
import { examSetup, matrixOf } from "#core/testing/exam.ts";
import { composeApp } from "../compose-app.ts";
import { AppPaths } from "../host/app-paths.ts";
import { testInputs } from "./inputs.ts";

const [userData, BACKEND_URL, token] = process.argv.slice(2) as [string, string, string];

const app = composeApp({ ...testInputs(AppPaths(userData)), env: { BACKEND_URL } });
app.core.secrets.write("deviceToken", token);
app.start();

async function call(name: string, input: object) {
  const reply = await app.handlers[name]!(input);
  if (!reply.ok) throw new Error(`${name}: ${reply.code}`);
  return reply.data as ExamView & { artifactId: string };
}

const { artifactId } = await call("createExam", { projectId: null, prefill: null, from: "dialog" });
async function edit(name: string, fields: object) {
  const { version } = await call("getExam", { artifactId });
  await call(name, { artifactId, versionId: version.id, revision: version.revision, ...fields });
}

process.stdout.write(artifactId);
await edit("saveExamSetup", { setup: examSetup({ matrix: matrixOf([2, 0, 1, 0]) }) });
await edit("startExamJob", { regenerate: false });
while ((await call("getExam", { artifactId })).job?.status === "running") await setTimeout(10);
await edit("startExamJob", { regenerate: true });
