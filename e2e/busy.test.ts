/** Whatever ends the teacher's work may come while a job, a reading and an answer all run. */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { range } from "#core/base/lists.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { testFolder } from "#data/testing/store.ts";
import { pdfFile } from "#worker/testing/pdf-files.ts";
import { openApp } from "./app.ts";
import { command } from "./exam.ts";

/**
 * Set by `busyApp`. The mock below is hoisted above the imports but reads this only when a dialog
 * opens, so the later value counts.
 */
let textbook = "";
vi.mock("#desktop/os/dialogs.ts", async (original) => ({
  ...(await original<object>()),
  showOpenDialog: async () => textbook,
}));

const LINE = "«Học sinh đọc kĩ bài học và trả lời các câu hỏi ở cuối bài.» Tj T*";
/**
 * Forty lines, 16 points apart from y = 740: the last stands at 740 − 39 × 16 = 116, still on the
 * page.
 */
const PAGE = `BT /F 12 Tf 16 TL 50 740 Td ${LINE.repeat(40)} ET`;

async function busyApp() {
  const folder = testFolder();
  textbook = join(folder, "sách.pdf");
  // Nothing holds the reading back as the job and the answer are held; its 300 pages keep it going
  // while a test acts.
  writeFileSync(textbook, pdfFile(range(300).map(() => PAGE)));
  const userData = join(folder, "data");
  // The folder is given, so it outlives the application and can be looked into after closing.
  const app = await openApp({ userData });
  const { page, backend } = app;
  // Both holds stand before the commands that call the AI, or the calls would be answered straight
  // away.
  const [job, answer] = [backend.hold("k12.exam.items"), backend.hold("assistant.chat", { afterEvents: 1 })];

  const prefill = { mon: "toan", lop: 12 } as const;
  const { projectId, artifactId } = await command(page, "createExam", { projectId: null, prefill, from: "dialog" });
  const { version, model } = await command(page, "getExam", { artifactId });
  const base = { artifactId, versionId: version.id, revision: version.revision };
  const setup = { ...model.setup, matrix: matrixOf([4, 0, 0, 0]) };
  const saved = await command(page, "saveExamSetup", { ...base, setup });
  // Saving the setup answers with the version's current revision, which replaces the one in
  // `base`.
  await command(page, "startExamJob", { ...base, revision: saved.version.revision, regenerate: false });
  const question = { conversationId: null, projectId, screen: "project", text: "Parabol là gì?" } as const;
  await command(page, "sendMessage", { ...question, context: [], commands: [] });
  // Sending a command does not mean that its call has gone out. From here both calls are known to
  // wait at the backend, and the import starts last.
  await Promise.all([job.arrived, answer.arrived]);
  await command(page, "importDocument", { projectId });
  return { app, userData, projectId, artifactId, finishJob: job.release };
}

/**
 * Folders are left out, so an empty one that stays behind does not count.
 */
const storedFiles = (userData: string) =>
  readdirSync(join(userData, "store/files"), { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );

/**
 * A process belongs to the application if its command line names the user-data folder. Without
 * Linux's `/proc` the list is empty, and the check passes without looking.
 */
function processesOn(userData: string) {
  const commandLine = (pid: string) => {
    try {
      return readFileSync(`/proc/${pid}/cmdline`, "utf8");
    } catch {
      return ""; // No process, or one that has just ended.
    }
  };
  return process.platform === "linux" ? readdirSync("/proc").filter((pid) => commandLine(pid).includes(userData)) : [];
}

/** Nothing went wrong out of sight, and nothing goes on. */
async function expectEndedInOrder(userData: string) {
  await expect.poll(() => processesOn(userData), { timeout: 10_000 }).toEqual([]);
  // SQLite removes its write-ahead log when the last connection closes in order; one that is left
  // tells of a connection that did not.
  expect(readdirSync(join(userData, "store"))).not.toContain("lessora.db-wal");
  const logs = readdirSync(userData).includes("logs")
    ? readFileSync(join(userData, "logs/diagnostics.log"), "utf8")
    : "";
  expect(logs).toBe("");
}

test("quitting ends all three; the next start tells of the job and reads on", { timeout: 180_000 }, async () => {
  const { app, userData, projectId, artifactId } = await busyApp();
  await app.close();
  await expectEndedInOrder(userData);

  const next = await openApp({ userData });
  // The job may have ended either way, but must not still be shown as running after the restart.
  expect((await command(next.page, "getExam", { artifactId })).job?.status).toMatch(/^(error|cancelled)$/);
  const documents = async () => (await command(next.page, "listDocuments", { projectId })).rows;
  // 300 is the whole textbook, so the reading went on to its end in the second run.
  await expect.poll(documents, { timeout: 120_000 }).toMatchObject([{ pagesRead: 300 }]);
  await next.close();
});

test("signing out ends all three, and the application goes on with nothing", { timeout: 120_000 }, async () => {
  const { app, userData } = await busyApp();
  await command(app.page, "signOut", { confirmation: "XOÁ KHO" });
  // Signing out replaces the window, so the old page can answer nothing more.
  expect((await command(await app.nextPage(), "listProjects", {})).rows).toEqual([]);
  await app.close();
  expect(storedFiles(userData)).toEqual([]);
  await expectEndedInOrder(userData);
});

test("a project is deleted only once its job has ended, and takes the other two with it", {
  timeout: 120_000,
}, async () => {
  const { app, userData, projectId: id, artifactId, finishJob } = await busyApp();
  const { project } = await command(app.page, "getProject", { id });
  const remove = () => command(app.page, "deleteProject", { id, confirmName: project.name });
  // The command helper throws with the whole reply in its message, which is where this code is
  // found. The refusal must leave the project in place for the second try.
  await expect(remove()).rejects.toThrow("JOBS_RUNNING");
  finishJob();
  const status = async () => (await command(app.page, "getExam", { artifactId })).job?.status;
  await expect.poll(status, { timeout: 60_000 }).toBe("done");
  // The answer is still held and the import was never waited for, so the deletion has to end both.
  await remove();
  await app.close();
  expect(storedFiles(userData)).toEqual([]);
  await expectEndedInOrder(userData);
});
