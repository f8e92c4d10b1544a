/**
 * A process that signs out and is killed on the way: `node sign-out-crash.ts <user data> <n>` dies just before the n-th
 * change on the disk. Started by the test of the sign-out.
 */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";

const [userData, changes] = process.argv.slice(2) as [string, string];

let left = Number.POSITIVE_INFINITY;
for (const name of ["writeFileSync", "renameSync", "rmSync", "mkdirSync"] as const) {
  const change = fs[name] as (...values: unknown[]) => unknown;
  Object.assign(fs, {
    [name]: (...values: unknown[]) => {
      if (left-- === 0) process.kill(process.pid, "SIGKILL");
      return change(...values);
    },
  });
}
syncBuiltinESMExports();

const { createAppCore } = await import("../host/app-core.ts");
const { AppPaths } = await import("../host/app-paths.ts");
const { runSignOut } = await import("../app/sign-out.ts");
const { testInputs } = await import("./inputs.ts");

const core = createAppCore(testInputs(AppPaths(userData)));
left = Number(changes);
await runSignOut({ core, server: { clear() {} }, beforeSignOut: [] });
process.stdout.write("signed out");
