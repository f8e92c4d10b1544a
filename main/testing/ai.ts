/**
 * The real access to the AI and a real runner of jobs, against a development backend of the test's own.
 *
 *     const { core, client, server, connectivity, kit, backend } = await testAi();
 *     backend.next("k12.exam.items", { refuse: "AI_REFUSED" });
 */
import { onTestFinished } from "vitest";
import type { ChangeTopic } from "#core/base/channels.ts";
// biome-ignore lint/style/noRestrictedImports: only tests come here
import { startDevBackend } from "#dev/backend/server.ts";
import { composeAi } from "../ai/compose.ts";
import { JobKit, type JobKitNeeds } from "../ai/job-kit.ts";
import type { LocalToolRunner } from "../ai/local/run-tool.ts";
import type { CoreInputs } from "../host/app-core.ts";
import { testCore } from "./core.ts";

interface TestAiOptions extends Pick<JobKitNeeds, "outline" | "onEnded" | "sleep"> {
  inputs?: Partial<CoreInputs>;
  /** Answers once the source is a tool on this machine. Without it the tool is missing: no test starts a real one. */
  run?: LocalToolRunner;
}

const missingTool: LocalToolRunner = async (tool) => ({ ok: false, reason: "missing", detail: tool });

/**
 * Without a `sleep`, every wait of a job is over at once: it is noted in `waits`, and the clock jumps ahead by it. The
 * state of the server has been read, so the cache answers. Everything stops when the test ends.
 */
export async function testAi({ inputs, run = missingTool, ...hooks }: TestAiOptions = {}) {
  const backend = await startDevBackend();
  const topics: ChangeTopic[] = [];
  const waits: number[] = [];
  const core = testCore({
    env: { BACKEND_URL: backend.url },
    emit: (topic) => void topics.push(topic),
    clock: () => new Date(waits.reduce((time, waited) => time + waited, Date.now())),
    ...inputs,
  });
  const token = backend.account.deviceToken;
  core.secrets.write("deviceToken", token);

  const { client, connectivity, server, stop } = composeAi({ core, run });
  const sleep = async (milliseconds: number) => void waits.push(milliseconds);
  const kit = JobKit({ core, client, server, connectivity, ...hooks, sleep: hooks.sleep ?? sleep });
  onTestFinished(async () => {
    client.close();
    await kit.stopAll();
    stop();
    // A read that ends later must not write into the folder that is about to be removed.
    server.clear();
    await backend.close();
  });
  await server.refresh();
  topics.length = 0;
  return { core, client, server, connectivity, kit, backend, token, topics, waits };
}
