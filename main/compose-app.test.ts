import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { COMMANDS } from "#core/commands.ts";
import { insertJob } from "#data/ai/jobs.ts";
import { insertProject } from "#data/projects/records.ts";
import { testFolder } from "#data/testing/store.ts";
import { startDevBackend } from "#dev/backend/server.ts";
import { readBlocks } from "#worker/testing/pages.ts";
import { composeApp } from "./compose-app.ts";
import { auditActor } from "./host/app-core.ts";
import { AppPaths } from "./host/app-paths.ts";
import { dispatchCommand } from "./host/command-host.ts";
import { CHAT } from "./testing/assistant.ts";
import { testCore } from "./testing/core.ts";
import { testInputs } from "./testing/inputs.ts";
import { testLibrary } from "./testing/retrieval.ts";

test("every start turns the AI of all projects on again, and the stop closes the store last", async () => {
  const paths = AppPaths(testFolder());
  const before = testCore({ paths, clock: () => new Date("2026-03-01T00:00:00Z") });
  const project = insertProject(before.store.db(), { level: "course", name: "Toán" }, auditActor(before, "course"));
  before.store.db().exec("UPDATE project SET ai_off = 1");
  before.store.close();

  const app = composeApp(testInputs(paths));
  onTestFinished(() => app.core.store.close());
  app.start();
  const answer = await dispatchCommand(app.handlers, "getProject", { id: project.id });
  expect(answer).toMatchObject({ ok: true, data: { project: { ...project, aiOff: false } } });
  const lastCommand = sleep(50).then(() => dispatchCommand(app.handlers, "getStoreSummary", {}));
  await app.stop(lastCommand);
  expect(await lastCommand).toMatchObject({ ok: true });
  expect(app.core.store.isOpen()).toBe(false);
  expect(await dispatchCommand(app.handlers, "getStoreSummary", {})).toEqual({ ok: false, code: "STORE_FAILED" });
});

test("each of the contract's commands has a handler, also behind the domains that load on demand", async () => {
  const app = composeApp(testInputs(AppPaths(testFolder())));
  onTestFinished(() => app.stop());
  const names = Object.keys(COMMANDS);
  expect(names).toHaveLength(112);
  expect(Object.keys(app.handlers).sort()).toEqual(names.toSorted());
  // Only a real handler knows that this is no input of its command.
  for (const name of names) {
    expect(await dispatchCommand(app.handlers, name, "nothing"), name).toMatchObject({ code: "INVALID_INPUT" });
  }
});

test("the documents of a project that could not be deleted are summarised all the same", async () => {
  const backend = await startDevBackend();
  const env = { BACKEND_URL: backend.url };
  const app = composeApp({ ...testInputs(AppPaths(testFolder())), env, borrowedAccount: backend.account });
  onTestFinished(() => app.stop().finally(backend.close));
  const { projectId, add, db } = testLibrary(app.core);
  add(readBlocks("Học phí nộp vào tháng chín."));
  insertJob(db, { projectId, kind: "k12.exam.generate", artifactKind: "exam" }, auditActor(app.core, "k12"));
  const refused = await dispatchCommand(app.handlers, "deleteProject", { id: projectId, confirmName: "Toán" });
  expect(refused).toMatchObject({ code: "JOBS_RUNNING" });
  await vi.waitFor(() => expect(backend.received(CHAT)).toHaveLength(1), 5000);
});
