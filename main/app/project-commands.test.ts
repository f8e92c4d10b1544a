import { expect, test } from "vitest";
import type { ProjectRow } from "#core/app/project.ts";
import type { ChangeTopic } from "#core/base/channels.ts";
import { insertJob } from "#data/ai/jobs.ts";
import { auditActor } from "../host/app-core.ts";
import { testCore } from "../testing/core.ts";
import { projectCommands } from "./project-commands.ts";

function projects() {
  const topics: ChangeTopic[] = [];
  const stopped: string[] = [];
  const core = testCore({ emit: (topic) => void topics.push(topic) });
  const commands = projectCommands({ core, stopProject: async (id) => void stopped.push(id), resumeWork() {} });
  /** The answer of a command that succeeds. */
  const ask = async <Data>(name: keyof typeof commands, input: object) => {
    const reply = await commands[name](input);
    if (!reply.ok) throw new Error(reply.code);
    return reply.data as Data;
  };
  const create = (name: string, level = "k12") => ask<ProjectRow>("createProject", { name, level });
  return { core, topics, stopped, commands, ask, create };
}

test("the list tells how many projects every filter would show", async () => {
  const { core, ask, create } = projects();
  for (const name of ["Toán 10A1", "Toán 10A2", "Văn 10"]) await create(name);
  const { id } = await create("Giáo dục", "course");
  core.store.db().exec(`UPDATE project SET ai_off = 1 WHERE id = '${id}'`);
  for (const name of ["Cũ", "Cũ hơn"]) {
    await ask("setProjectArchived", { id: (await create(name, "program")).id, archived: true });
  }
  const counts = { all: 4, k12: 3, course: 1, program: 0, archived: 2, aiOff: 1 };
  expect(await ask("listProjects", { status: "archived" })).toMatchObject({ rows: [{}, {}], searched: 2, counts });
  expect(await ask("listProjects", { query: "toan 10a" })).toMatchObject({ rows: [{}, {}], searched: 4, counts });
  expect(await ask("listProjects", { query: "?!" })).toMatchObject({ rows: [], searched: 4 });
});

test("a project is opened, archived and restored, and the interface hears only of changes", async () => {
  const { topics, ask, create, commands } = projects();
  const { id, lastOpenedAt } = await create("  Toán 10 ");
  expect(lastOpenedAt).toBeNull();
  expect(await ask("listRecentProjects", {})).toEqual({ rows: [] });
  const opened = await ask("openProject", { id });
  expect(await ask("listRecentProjects", {})).toEqual({ rows: [opened] });
  expect(await ask("setProjectArchived", { id, archived: true })).toMatchObject({ changed: true });
  expect(await ask("setProjectArchived", { id, archived: true })).toMatchObject({ changed: false });
  expect(await ask("listRecentProjects", {})).toEqual({ rows: [] });
  expect(topics).toEqual(["projects", "projects", "projects"]);
  const { rows } = await ask<{ rows: { action: string }[] }>("listProjectActivity", { id });
  expect(rows.map(({ action }) => action)).toEqual(["project_archive", "project_create"]);
  const missing = { id: crypto.randomUUID() };
  expect(await ask("listProjectActivity", missing)).toEqual({ rows: [] });
  expect(await commands.openProject(missing)).toEqual({ ok: false, code: "PROJECT_NOT_FOUND" });
});

test("a project is deleted by its exact name, once its work has ended", async () => {
  const { core, stopped, topics, ask, create, commands } = projects();
  const { id } = await create("Toán lớp 10");
  const wrong = await commands.deleteProject({ id, confirmName: "toán lớp 10" });
  expect(wrong).toEqual({ ok: false, code: "CONFIRMATION_MISMATCH" });
  expect(stopped).toEqual([]);

  const job = insertJob(
    core.store.db(),
    { projectId: id, kind: "k12.exam.generate", artifactKind: "exam" },
    auditActor(core, "k12"),
  );
  const impact = { artifacts: 0, exportFiles: 0, activeJobs: 1 };
  expect(await ask("getProject", { id })).toMatchObject({ project: { name: "Toán lớp 10" }, impact });
  expect(await commands.setProjectArchived({ id, archived: true })).toEqual({ ok: false, code: "JOB_RUNNING" });
  const confirmName = "Toán lớp 10".normalize("NFD");
  const running = { ok: false, code: "JOBS_RUNNING", params: { count: 1 } };
  expect(await commands.deleteProject({ id, confirmName })).toEqual(running);

  core.store.db().exec(`UPDATE job SET status = 'done' WHERE id = '${job.id}'`);
  topics.splice(0);
  expect(await ask("deleteProject", { id, confirmName })).toEqual({ removedFiles: 0 });
  expect(stopped).toEqual([id, id]);
  expect(topics).toEqual(["projects", "conversation"]);
});
