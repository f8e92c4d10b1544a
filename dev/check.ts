/** All checks, one after the other. A failing one fails the whole, but the others still run. */
import { spawnSync } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { buildPages, ensureBrowser, installPackages } from "./prepare.ts";

const root = join(import.meta.dirname, "..");
const report = join(root, "node_modules/.cache/tests.json");

/** Programs that tests use besides the browser, each with the package that brings it. */
const PROGRAMS: [program: string, name: string][] = [["dbus-daemon", "dbus"]];

const objections: string[] = [];
let passed = 0;
let failed = 0;

function count(objection: string | undefined) {
  if (objection === undefined) passed += 1;
  else {
    failed += 1;
    objections.push(objection);
  }
}

function run(script: string, ...args: string[]) {
  const path = join(root, "node_modules", script);
  return spawnSync(process.execPath, [path, ...args], { cwd: root, stdio: "inherit" }).status === 0;
}

const missing = PROGRAMS.filter(([program]) => spawnSync(program, ["--version"]).error);
if (process.platform === "linux" && missing.length > 0) installPackages(missing.map(([, name]) => name));
count(ensureBrowser());
count(buildPages());
count(run("typescript/bin/tsc", "--noEmit") ? undefined : "The types do not fit.");
count(
  run("@biomejs/biome/bin/biome", "check", ".") ? undefined : "The linter objects. Much of it mends: npm run format",
);

rmSync(report, { force: true });
const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
const allPassed = run("vitest/vitest.mjs", "run", ...reporters, ...process.argv.slice(2));
try {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, "utf8"));
  passed += numPassedTests;
  failed += numFailedTests;
  // A file that cannot be loaded fails without a test of its own.
  if (!allPassed && numFailedTests === 0) count("The tests did not run to their end.");
} catch {
  count("The tests did not start.");
}

for (const objection of objections) console.log(objection);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;
