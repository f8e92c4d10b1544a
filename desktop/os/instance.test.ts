/*
 * Starts real processes, because the lock has to end with the process that holds it. Each child
 * runs a small generated program that tries to take the folder's instance and appends the outcome
 * to a log. The tests wait for that log's sorted lines and steer a child through a file beside it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, expect, test } from "vitest";
import { takeInstance } from "./instance.ts";

const root = mkdtempSync(join(tmpdir(), "instance-"));
const program = join(root, "program.mjs");
const started: ChildProcess[] = [];

// The process id is written before `first`, so a test that has seen that line can read it. The
// timer also keeps the winner running, which neither lock nor socket does. The `.again` file is
// removed before the relaunch, or the new process would find it and relaunch too.
writeFileSync(
  program,
  `import { takeInstance } from ${JSON.stringify(new URL("./instance.ts", import.meta.url))};
   import { relaunchOnExit } from ${JSON.stringify(new URL("./relaunch.ts", import.meta.url))};
   import { appendFileSync, existsSync, rmSync, writeFileSync } from "node:fs";
   const [folder, log] = process.argv.slice(2);
   const say = (text) => appendFileSync(log, text + "\\n");
   const instance = await takeInstance(folder, () => say("second"));
   if (instance) {
     writeFileSync(log + ".pid", String(process.pid));
     setInterval(() => {
       if (!existsSync(log + ".again")) return;
       rmSync(log + ".again");
       relaunchOnExit();
       relaunchOnExit();
       process.exit();
     }, 50);
   }
   say(instance ? "first" : "refused");`,
);

afterAll(async () => {
  for (const child of started) child.kill("SIGKILL");
  // Windows keeps a lock's file until its process is quite gone.
  await rm(root, { recursive: true, force: true, maxRetries: 10 });
});

/** A folder whose path is longer than any socket's address. */
function place(name: string) {
  const folder = join(root, name, "Thư mục người dùng ".repeat(5), "Dữ liệu");
  const log = join(root, `${name}.log`);
  writeFileSync(log, "");
  const said = () => readFileSync(log, "utf8").trim().split("\n").sort();
  return {
    folder,
    /** Process id of the one that has the lock. */
    holder: () => Number(readFileSync(`${log}.pid`, "utf8")),
    askToRelaunch: () => writeFileSync(`${log}.again`, ""),
    start() {
      const child = spawn(process.execPath, [program, folder, log], { stdio: "inherit" });
      started.push(child);
      return child;
    },
    expectSaid: (lines: string[]) => expect.poll(said, { timeout: 25_000 }).toEqual(lines),
  };
}

test("of starts at the same moment one wins, the others tell it and end", async () => {
  const { start, expectSaid } = place("race");
  const all = Array.from({ length: 6 }, start);
  // Five of six are refused, and each of them has made the winner say `second` once.
  await expectSaid(["first", ...Array(5).fill("refused"), ...Array(5).fill("second")]);
  await expect.poll(() => all.filter((child) => child.exitCode === null).length).toBe(1);
});

test("a killed process blocks nobody", async () => {
  const { start, expectSaid } = place("killed");
  const killed = start();
  await expectSaid(["first"]);
  killed.kill("SIGKILL");
  // The lock is free when the process is gone, not yet when the signal is sent.
  await once(killed, "exit");
  start();
  await expectSaid(["first", "first"]);
});

test("while another one ends and does not listen any more, a start waits for it", async () => {
  const { folder, start, expectSaid } = place("ending");
  mkdirSync(folder, { recursive: true });
  // Holds the lock without a socket, so a start that meets it hears no answer and tries again
  // after 50 ms. The 500 ms below stay well within its patience of 5000.
  const ending = new DatabaseSync(join(folder, "instance.lock"));
  ending.exec("BEGIN EXCLUSIVE");
  start();
  await sleep(500);
  ending.close();
  await expectSaid(["first"]);
});

test("a program starts once more after its own end, with the same arguments", async () => {
  const { start, expectSaid, holder, askToRelaunch } = place("relaunch");
  const old = start();
  await expectSaid(["first"]);
  askToRelaunch();
  // The program asks for the relaunch twice, yet one new start is expected.
  await expectSaid(["first", "first"]);
  expect(old.exitCode).toBe(0);
  await expect.poll(holder).not.toBe(old.pid);
  // The relaunched process did not come from `start`, so the cleanup at the end does not know it.
  process.kill(holder(), "SIGKILL");
});

test("garbage in the lock's file keeps no start out", async () => {
  const folder = mkdtempSync(join(root, "garbage-"));
  // SQLite refuses these 700 bytes with another error than busy, so the file is emptied and locked
  // at a second try.
  writeFileSync(join(folder, "instance.lock"), "garbage".repeat(100));
  const instance = await takeInstance(folder, () => {});
  expect(instance).toBeDefined();
  instance?.release();
});
