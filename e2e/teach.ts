/** Lesson plans and decks for tests and measurements that begin with one: made through the application's own commands. */
import { setTimeout as pause } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import type { TeachKind } from "#core/teach/kinds.ts";
import { command } from "./exam.ts";

/** Answers the address of its screen, once the development backend has written it. */
export async function generateTeach(page: Page, kind: TeachKind) {
  const scope = { mon: "toan", lop: 10, chuong: 1, chuDe: 1 } as const;
  const { projectId, artifactId } = await command(page, "createTeach", { kind, projectId: null, scope, prefilled: [] });
  const read = () => command(page, kind === "lesson" ? "getLesson" : "getDeck", { artifactId });
  const { version } = await read();
  const job = { artifactId, versionId: version.id, revision: version.revision, regenerate: false };
  if (kind === "lesson") await command(page, "startLessonJob", { ...job, reviewOnly: false });
  else await command(page, "startDeckJob", job);
  for (let view = await read(); view.job?.status !== "done"; view = await read()) {
    if (view.job?.issue) throw new Error(`The job has failed: ${JSON.stringify(view.job.issue)}`);
    await pause(100);
  }
  return { artifactId, hash: `#/projects/${projectId}/${kind}s/${artifactId}` };
}
