/** Exams for tests and measurements that begin with one: made through the application's own commands. */
import type { Page } from "puppeteer-core";
import type { CommandReply } from "#core/base/errors.ts";
import type { CommandInput, CommandName, CommandOutput } from "#core/commands.ts";
import type { ExamSetup } from "#core/exam/setup.ts";
import type { Bridge } from "#renderer/shell/bridge.ts";

/**
 * Exists only in the page. The declaration gives types to the functions that are sent there;
 * nothing here can call it directly.
 */
declare const lessora: Bridge;

export async function command<Name extends CommandName>(page: Page, name: Name, input: CommandInput<Name>) {
  const reply = await page.evaluate((name, input) => lessora.invoke(name, input), name as string, input as unknown);
  const checked = reply as CommandReply<CommandOutput<Name>>;
  // A refusal becomes an exception that carries the whole reply, so a test can look for its code
  // in the message.
  if (!checked.ok) throw new Error(`${name} was refused: ${JSON.stringify(reply)}`);
  return checked.data;
}

/** Answers the address of the exam's screen, once the development backend has written its questions. */
export async function generateExam(page: Page, change: Partial<ExamSetup>) {
  const prefill = { mon: "toan", lop: 12 } as const;
  const { projectId, artifactId } = await command(page, "createExam", { projectId: null, prefill, from: "dialog" });
  const { version, model } = await command(page, "getExam", { artifactId });
  const base = { artifactId, versionId: version.id, revision: version.revision };
  const saved = await command(page, "saveExamSetup", { ...base, setup: { ...model.setup, ...change } });
  // The revision that saving answered with goes to the job, not the older one in `base`.
  await command(page, "startExamJob", { ...base, revision: saved.version.revision, regenerate: false });
  // Asks every 100 milliseconds instead of at every frame. Only "done" ends the wait, so a job
  // that fails runs into the page's time limit.
  await page.waitForFunction(
    async (artifactId) => {
      const { data } = (await lessora.invoke("getExam", { artifactId })) as { data: CommandOutput<"getExam"> };
      return data.job?.status === "done";
    },
    { polling: 100 },
    artifactId,
  );
  return { artifactId, hash: `#/projects/${projectId}/exams/${artifactId}` };
}
