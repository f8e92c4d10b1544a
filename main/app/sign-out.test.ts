/*
 * Runs sign-outs on filled test stores and compares what is left with two allowed states,
 * everything or nothing. File operations and hooks are swapped for failing ones to stop the run at
 * a chosen step, and one list records topics, waits and relaunches in order. The last tests go
 * through a new start, which has to finish or tidy up what a sign-out left behind, also after its
 * process was killed.
 */
import { execFile } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { expect, test } from "vitest";
import { CHANGE_TOPICS } from "#core/base/channels.ts";
import { readAppState, writeAppState } from "#data/app/state.ts";
import { insertProject, queryProjects } from "#data/projects/records.ts";
import { testFolder } from "#data/testing/store.ts";
import { type AppCore, auditActor, createAppCore } from "../host/app-core.ts";
import { AppPaths } from "../host/app-paths.ts";
import { ACCOUNT_SECRETS, readSecret } from "../host/secrets.ts";
import { FILE_OPS, type SignOutFileOps } from "../host/wipe.ts";
import { testCore } from "../testing/core.ts";
import { testInputs } from "../testing/inputs.ts";
import { runSignOut, type SignOutHook } from "./sign-out.ts";

const CHANGES = CHANGE_TOPICS.filter((topic) => topic !== "help");
const PLACE = { x: 10, y: 20, width: 1300, height: 700, maximized: false };

/** A store with a project, an account, a server state, a log, and the settings that a sign-out keeps. */
function fill(core: AppCore) {
  insertProject(core.store.db(), { level: "k12", name: "Toán 10" }, auditActor(core, "k12"));
  // Each secret holds its own name as its value; the tests only look at whether it is there.
  for (const name of [...ACCOUNT_SECRETS, "machineId"] as const) core.secrets.write(name, name);
  writeAppState(core.paths.appStateFile, { window: PLACE, server: { usage: null } });
  core.diag.record({ area: "a", step: "b" });
  core.saveMachineSettings({ chatRetentionDays: 30 });
  return core;
}

const FULL = { projects: 1, secrets: [...ACCOUNT_SECRETS, "machineId"], server: { usage: null }, log: true };
/**
 * `machineId` outlives the account, so it stands in both states.
 */
const EMPTY = { projects: 0, secrets: ["machineId"], server: null, log: false };

/**
 * Needs an open store, so it also proves that the store was reopened wherever a test calls it
 * after a sign-out.
 */
const contents = (core: AppCore) => ({
  projects: queryProjects(core.store.db()).searched,
  secrets: [...ACCOUNT_SECRETS, "machineId" as const].filter((name) => readSecret(core.secrets, name) !== null),
  server: readAppState(core.paths.appStateFile).server,
  log: existsSync(core.paths.diagnosticsFile),
});

/**
 * Starts the sign-out without awaiting it, so that a test can expect `done` to reject and still
 * look at `core` and `told` afterwards.
 */
function signOut(options: { fileOps?: Partial<SignOutFileOps>; hooks?: SignOutHook[] } = {}) {
  const told: string[] = [];
  const core = fill(
    testCore({
      emit: (topic) => void told.push(topic),
      shell: { ...testInputs(AppPaths("")).shell, relaunch: () => void told.push("relaunch") },
    }),
  );
  const done = runSignOut({
    core,
    server: { clear() {} },
    beforeSignOut: options.hooks ?? [],
    fileOps: { ...FILE_OPS, ...options.fileOps },
    // Resolves at once and notes the length, so no test waits the real 200 or 3000 ms.
    sleep: async (milliseconds) => void told.push(`${milliseconds} ms`),
  });
  return { core, told, done };
}

const refuse = () => {
  throw new Error("held by another program");
};

test("a sign-out stops all work, leaves nothing of the account, and goes on with an empty store", async () => {
  const stopped: string[] = [];
  // The first hook runs inside this call, before `core` is assigned. Only the second may read
  // `core`, because it runs after the first was awaited.
  const { core, told, done } = signOut({
    hooks: [async () => void stopped.push("chat"), () => stopped.push(`store open: ${core.store.isOpen()}`)],
  });
  await done;
  // The hooks find the store still open; it closes after the last of them.
  expect(stopped).toEqual(["chat", "store open: true"]);
  expect(contents(core)).toEqual(EMPTY);
  expect(readAppState(core.paths.appStateFile).window).toEqual(PLACE);
  expect(core.machineSettings().chatRetentionDays).toBe(30);
  // Neither the marker, the log nor a renamed store folder is left.
  expect(readdirSync(core.paths.userData).sort()).toEqual([
    "app-state.json",
    "machine-settings.json",
    "secrets",
    "store",
  ]);
  // The short wait belongs to success. A failure would show "3000 ms" and "relaunch" instead.
  expect(told).toEqual([...CHANGES, "200 ms"]);
});

test("when work cannot be stopped, nothing happens at all", async () => {
  const { core, told, done } = signOut({ hooks: [refuse] });
  await expect(done).rejects.toThrow("SIGN_OUT_INCOMPLETE");
  expect(contents(core)).toEqual(FULL);
  // A failing hook ends the run before the store closes, so there is no topic, no wait and no
  // relaunch.
  expect(told).toEqual([]);
});

test("without its marker nothing is wiped, and the application starts again", async () => {
  const { core, told, done } = signOut({ fileOps: { writeMarker: refuse } });
  await expect(done).rejects.toThrow("SIGN_OUT_INCOMPLETE");
  // Gives the relaunch, which is chained to the wait, its turn before `told` is read.
  await null;
  expect(contents(core)).toEqual(FULL);
  expect(told).toEqual(["3000 ms", "relaunch"]);
});

test("a store that another program holds is wiped by a later start, which opens nothing before", async () => {
  const { core, told, done } = signOut({ fileOps: { rename: refuse } });
  await expect(done).rejects.toThrow("SIGN_OUT_INCOMPLETE");
  await null;
  // The store is reopened only if its old folder is gone. The topics go out all the same, as every
  // step runs before the results are judged.
  expect(core.store.isOpen()).toBe(false);
  expect(told).toEqual([...CHANGES, "3000 ms", "relaunch"]);
  const marker = join(core.paths.userData, "signout.marker");
  expect(readFileSync(marker, "utf8")).toBe("signed-out\n");

  // Still held: a secret that cannot be removed stands for the file.
  const blocked = join(core.paths.secretsDir, "deviceToken.bin");
  mkdirSync(join(blocked, "in the way"), { recursive: true });
  expect(() => createAppCore(testInputs(core.paths))).toThrow("SIGN_OUT_INCOMPLETE");
  // The marker stays until a wipe succeeds, so the next start tries again.
  expect(existsSync(marker)).toBe(true);
});

test("a start clears away a store that a finished sign-out could not remove", () => {
  const paths = AppPaths(testFolder());
  // There is no marker here: the leftover folder's name alone is enough for a start to remove it.
  mkdirSync(`${paths.storeDir}.signout-17`, { recursive: true });
  writeFileSync(join(`${paths.storeDir}.signout-17`, "lessora.db"), "đề của cô Lan");
  testCore({ paths });
  expect(readdirSync(paths.userData)).toEqual(["store"]);
});

test("killed between any two steps, the next start finds all of the data or none of it", {
  timeout: 180_000,
}, async () => {
  const outcomes = await Promise.all(
    Array.from({ length: 20 }, async (_, changes) => {
      // Each run has its own folder, so the twenty can go side by side. The store is closed before
      // the other process opens it.
      const paths = AppPaths(testFolder());
      fill(testCore({ paths })).store.close();
      const program = join(import.meta.dirname, "../testing/sign-out-crash.ts");
      // Rejects when the program is killed or exits with an error, hence the second handler below.
      const run = promisify(execFile)(process.execPath, [program, paths.userData, String(changes)]);
      const ended = await run.then(
        ({ stdout }) => stdout,
        // Windows tells no signal; a program that failed by itself would have said why.
        ({ stderr }) => stderr || "killed",
      );
      // This is the next start: it must finish or drop the interrupted sign-out before the
      // contents are compared.
      const core = testCore({ paths });
      expect([FULL, EMPTY]).toContainEqual(contents(core));
      expect(readdirSync(paths.userData).filter((name) => /\.signout-|marker$/.test(name))).toEqual([]);
      return `${ended}: ${contents(core).projects}`;
    }),
  );
  // Results keep the order of `changes`, 0 to 19, and the set keeps first appearances. So the
  // earliest kill leaves the project, a later one finds it gone, and the highest numbers let the
  // sign-out finish.
  expect([...new Set(outcomes)]).toEqual(["killed: 1", "killed: 0", "signed out: 0"]);
});
