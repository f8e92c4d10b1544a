/*
 * Runs composeAi against a test backend to see what outlasts a restart or a sign-out, and what is
 * sent without an account. A second composeAi on the same core plays the restart. Replies are
 * queued with backend.next before the call that is to meet them, and counts of received requests
 * show what stayed on the machine.
 */
import { expect, test } from "vitest";
import { readAppState } from "#data/app/state.ts";
import { wipeLocalData } from "../host/wipe.ts";
import { testAi } from "../testing/ai.ts";
import { testCore } from "../testing/core.ts";
import { accountToken, aiToken } from "./client.ts";
import { composeAi } from "./compose.ts";

const usageOf = async (ai: ReturnType<typeof composeAi>) => await ai.commands[0]!.getUsage({});

test("the usage outlasts a restart, and is stale while it cannot be read anew", async () => {
  const { core, backend } = await testAi();
  // It shares the app state file with the first one but is not started, so the usage is the saved
  // one until the test refreshes.
  const restarted = composeAi({ core });
  const { server, connectivity } = restarted;
  expect(await usageOf(restarted)).toMatchObject({ data: { stale: true, usage: { level: "ok" }, perMessage: {} } });
  expect(await server.refresh()).toEqual({ refreshed: true });
  expect(await usageOf(restarted)).toMatchObject({ data: { stale: false } });

  const known = server.snapshot();
  // Both are complete replies: the refresh fails, yet the backend counts as reached. Only closing
  // it below turns online to false.
  backend.next("promptVersions", { raw: { status: 404, body: "" } });
  backend.next("usage", { refuse: "INTERNAL_ERROR" });
  expect([await server.refresh(), connectivity.online()]).toEqual([{ refreshed: false }, true]);
  await backend.close();
  expect([await server.refresh(), connectivity.online()]).toEqual([{ refreshed: false }, false]);
  expect(server.snapshot()).toEqual({ ...known, lastRefreshFailed: true });
});

test("a read that a sign-out overtakes leaves nothing behind", async () => {
  const { core, server, backend, topics } = await testAi();
  // The usage reply is held back until the clear has run, so it arrives for an account that is
  // gone.
  backend.next("usage", { until: server.clear });
  expect(await server.refresh()).toEqual({ refreshed: false });
  expect(server.snapshot()).toMatchObject({ usage: null, perMessage: null, promptVersions: null });
  expect([readAppState(core.paths.appStateFile).server, topics]).toEqual([null, ["session", "usage"]]);
});

test("without an account nothing is sent, and only a tool on this machine lets work start", async () => {
  const { core, client, connectivity, server, kit, backend } = await testAi();
  core.secrets.remove("deviceToken");
  const asked = backend.received().length;
  await Promise.all([connectivity.probe(), server.refresh(), server.refreshUsage(), kit.backfillCosts()]);
  expect([aiToken(core), connectivity.online()]).toEqual([null, false]);

  core.saveMachineSettings({ aiSource: "codex" });
  const token = aiToken(core);
  // The probe left the monitor offline, but a local source answers online without asking it.
  expect([token, connectivity.online()]).toEqual(["local", true]);
  expect(await client.estimate(token, { steps: [] })).toMatchObject({ data: { upper: "0.000000", overBudget: false } });
  // backendToken turns "local" into null before the backend client sees it.
  await client.jobUsage(token, "job-0001");
  expect(backend.received()).toHaveLength(asked);
});

test("a borrowed account and what its backend said are gone with the run, or with a sign-out", async () => {
  const { paths, secrets, store } = testCore();
  store.close();
  secrets.write("deviceToken", "real");
  const { backend } = await testAi();
  const core = testCore({ paths, env: { BACKEND_URL: backend.url }, borrowedAccount: backend.account });
  expect(await composeAi({ core }).server.refresh()).toEqual({ refreshed: true });
  expect([secrets.read("deviceToken"), secrets.read("accountName")]).toEqual(["real", null]);
  // With a borrowed account composeAi passes no state file, so the refresh that succeeded wrote
  // nothing here.
  expect(readAppState(paths.appStateFile).server).toBeNull();
  core.store.close();
  wipeLocalData(paths, core.secrets);
  expect(accountToken(core)).toBeNull();
});
