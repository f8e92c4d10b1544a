/** What the runner of jobs adds to the time that the AI takes. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { composeAi } from "#main/ai/compose.ts";
import { JobKit } from "#main/ai/job-kit.ts";
import { createAppCore } from "#main/host/app-core.ts";
import { AppPaths } from "#main/host/app-paths.ts";
import { testInputs } from "#main/testing/inputs.ts";
import { beginTestJob, briefStep } from "#main/testing/jobs.ts";
import { startDevBackend } from "../backend/server.ts";
import type { Row } from "./row.ts";

/**
 * Paces the backend and sets the baseline, so the two change together.
 */
const CALL_MS = 200;
/**
 * Two lanes run side by side with three calls each. Without any overhead that takes 3 × 200 = 600
 * ms, and the aim of 1.1 allows 660 ms.
 */
const LANES = [
  [1, 3, 5],
  [2, 4, 6],
];

async function openRunner() {
  // The backend comes first, because the core needs its address and its account.
  const backend = await startDevBackend({ paceMs: CALL_MS });
  const folder = mkdtempSync(join(tmpdir(), "lessora-bench-"));
  const inputs = testInputs(AppPaths(folder));
  const core = createAppCore({ ...inputs, env: { BACKEND_URL: backend.url }, borrowedAccount: backend.account });
  const ai = composeAi({ core });
  await ai.server.refresh();
  return {
    core,
    kit: JobKit({ core, ...ai }),
    token: backend.account.deviceToken,
    // The store is closed before its folder is removed, since some systems refuse to delete a file
    // that is still open.
    async close() {
      await backend.close();
      core.store.close();
      rmSync(folder, { recursive: true });
    },
  };
}

let runner: Awaited<ReturnType<typeof openRunner>>;

export const jobs: Row[] = [
  {
    name: "a job of six calls of 200 ms, two at a time, against 600 ms",
    aim: 1.1,
    setup: async () => (runner = await openRunner()),
    teardown: () => runner.close(),
    async ours() {
      const { job } = beginTestJob(runner);
      const runLane = async (lane: number[]) => {
        // Calls within a lane wait for each other, so no more than two are under way at once.
        for (const seq of lane) {
          const input = { loai: "lesson", cau: `Bài số ${seq}` };
          await runner.kit.callOnce(job, runner.token, briefStep({ seq, input }));
        }
      };
      await Promise.all(LANES.map(runLane));
      // Ending the job is part of the measured work.
      runner.kit.end(job, "done", null);
    },
    baseline: () => wait(3 * CALL_MS),
  },
];
