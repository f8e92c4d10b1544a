/*
 * Starts the whole application in data folders of its own, ends it or its browser the hard way,
 * and checks what is left: exit codes, messages to the teacher, files and processes. `openApp`
 * serves the tests that need a page to drive, `program` those that watch a separate process from
 * outside. The data folders lie under one root, each with its own name, so no test finds another's
 * store.
 */
import { execFile, spawn } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import { afterAll, expect, test, vi } from "vitest";
import { readAppState } from "#data/app/state.ts";
import { openApp } from "./app.ts";

const root = mkdtempSync(join(tmpdir(), "lessora-life-"));
// The retries give a process that is just ending time to let go of its files.
afterAll(() => rmSync(root, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }));

/**
 * Also the base for other modules: `ai/local/process.ts` resolves to a file beside the entry,
 * under `main/`.
 */
const ENTRY = new URL("../main/entry.ts", import.meta.url);
/** The program as the teacher starts it, but without a display. */
function program(userData: string, more: NodeJS.ProcessEnv = {}): [string, string[], { env: NodeJS.ProcessEnv }] {
  // JSON makes both values valid literals of JavaScript, so backslashes or quotes in a path do no
  // harm.
  const code = `import { main } from ${JSON.stringify(ENTRY)}; await main(${JSON.stringify({ userData, headless: true })})`;
  const env = { ...process.env, DISPLAY: "", WAYLAND_DISPLAY: "", BACKEND_URL: "http://127.0.0.1:9", ...more };
  return [process.execPath, ["--input-type=module", "--eval", code], { env }];
}
/**
 * Rejects when the process ends with another code than 0 or by a signal, and the error carries
 * `code`, `signal`, `stdout` and `stderr`. So a plain `await run` also checks for success, and
 * tests of a failure catch the error and look into it.
 */
const run = promisify(execFile);

// Each test starts the whole application more than once.
vi.setConfig({ testTimeout: 180_000 });

test("a browser that dies takes nothing with it: the application ends, and the next start shows all", async () => {
  const userData = join(root, "killed");
  const first = await openApp({ userData });
  const made = await first.page.evaluate("lessora.invoke('createProject', { level: 'k12', name: 'Toán 10A1' })");
  expect(made).toMatchObject({ ok: true });
  first.running.browser.kill();
  // The second start uses the same folder, so the first must have ended before it.
  await first.running.ended;
  expect(readAppState(join(userData, "app-state.json")).window).toMatchObject({ maximized: false });

  const second = await openApp({ userData });
  const list = await second.page.evaluate("lessora.invoke('listProjects', {})");
  expect(list).toMatchObject({ data: { rows: [{ name: "Toán 10A1" }] } });
  await second.close();
});

test("a second start ends at once, and a running application that is told to quit ends in order", async () => {
  const userData = join(root, "twice");
  const first = spawn(...program(userData));
  // Gives the exit code, or the signal's name if a signal ended the process. An application that
  // was simply struck down by SIGTERM would yield "SIGTERM" and not 0.
  const ended = new Promise((resolve) => first.once("exit", (code, signal) => resolve(code ?? signal)));
  // The file tells that the first application is far enough along for a second start to meet it.
  await expect.poll(() => existsSync(join(userData, "app-state.json")), { timeout: 120_000 }).toBe(true);
  await run(...program(userData));
  first.kill("SIGTERM");
  // The second signal arrives while the application is already quitting, and must not cut that
  // short.
  await sleep(10);
  first.kill("SIGTERM");
  expect(await ended).toBe(0);
  // A store that was closed has no journal.
  expect(existsSync(join(userData, "store/lessora.db-wal"))).toBe(false);
  // The mask drops the bits for the file type: 0o40700 becomes 0o700, a folder for its owner
  // alone.
  if (process.platform !== "win32") expect(statSync(userData).mode & 0o777).toBe(0o700);
});

test.skipIf(process.platform === "win32")("a browser that dies before its window is there is told", async () => {
  const browser = join(root, "browser");
  // It names its version, and is gone once it is asked for its window.
  const code = `const { createReadStream, writeSync } = require("node:fs");
    writeSync(4, '{"id":1,"result":{"product":"Chrome/999"}}\\0');
    createReadStream(null, { fd: 3 }).on("data", (text) => text.includes("setAutoAttach") && process.exit());`;
  writeFileSync(browser, `#!${process.execPath}\n${code}`, { mode: 0o755 });
  const failure = await run(...program(join(root, "dead"), { LESSORA_BROWSER: browser })).catch((error) => error);
  expect(failure).toMatchObject({ code: 1, stderr: expect.stringContaining("tắt ngay khi vừa mở") });
});

test.skipIf(process.platform === "win32")("a browser that keeps its window to itself is not waited for", async () => {
  // One piece of data may hold several messages, so it is split at the zero bytes and the empty
  // rest dropped. Everything but the attempt to attach gets the same good answer, so that attempt
  // is what fails.
  const browser = join(root, "forbidden-browser");
  // As one answers under the policy that forbids its developer tools.
  const code = `const { createReadStream, writeSync } = require("node:fs");
    const result = { product: "Chrome/999", targetInfos: [{ type: "page", targetId: "1" }] };
    createReadStream(null, { fd: 3, encoding: "utf8" }).on("data", (text) => {
      for (const { id, method } of text.split("\\0").filter(Boolean).map((one) => JSON.parse(one))) {
        const answer = method === "Target.attachToTarget" ? { error: { message: "Not allowed" } } : { result };
        writeSync(4, JSON.stringify({ id, ...answer }) + "\\0");
      }
    });`;
  writeFileSync(browser, `#!${process.execPath}\n${code}`, { mode: 0o755 });
  const failure = await run(...program(join(root, "forbidden"), { LESSORA_BROWSER: browser })).catch((error) => error);
  expect(failure).toMatchObject({ code: 1, stderr: expect.stringContaining("DeveloperToolsAvailability") });
});

test.runIf(process.platform === "linux")("a tool that runs when the application is killed goes with it", async () => {
  // The shell receives this path as `$0` and writes the number of its `sleep` there before it
  // kills its parent, so the file is complete by the time the parent is gone.
  const pidFile = join(root, "tool");
  const code = `import { start } from ${JSON.stringify(ENTRY)};
    import { runProcess } from ${JSON.stringify(new URL("ai/local/process.ts", ENTRY))};
    await start(${JSON.stringify({ userData: join(root, "with-tool"), headless: true })});
    const script = 'read _; sleep 170 & echo $! > "$0"; kill -KILL $PPID; wait';
    runProcess({ file: "/bin/sh", path: process.env.PATH }, ["-c", script, ${JSON.stringify(pidFile)}], { timeoutMs: 170_000 });`;
  // Only the environment of `program` is used here; the code to run is the one above.
  const killed = await run(process.execPath, ["--input-type=module", "--eval", code], program(root)[2]).catch(
    (error) => error,
  );
  expect(killed.signal).toBe("SIGKILL");
  // A process that has ended may stay listed, but without its program.
  const tool = `/proc/${Number(readFileSync(pidFile, "utf8"))}/exe`;
  // The tool would sleep for 170 seconds, far longer than this waits, so it cannot pass by ending
  // on its own.
  await expect.poll(() => existsSync(tool), { timeout: 60_000 }).toBe(false);
});

test("a store of a newer release is left alone, and the teacher reads why", async () => {
  const userData = join(root, "newer");
  // A first run makes a real store, and closes it before the version is changed from outside.
  await (await openApp({ userData })).close();
  const db = new DatabaseSync(join(userData, "store/lessora.db"));
  db.exec("UPDATE schema_version SET version = 999");
  db.close();
  const failure = await run(...program(userData)).catch((error) => error);
  expect(failure).toMatchObject({ code: 1, stdout: "" });
  // The whole output is compared, so a stack trace or a stray warning beside the message fails the
  // test too.
  expect(failure.stderr).toBe(
    "Lessora không khởi động được\nDữ liệu trên máy này do một bản Lessora mới hơn tạo ra. Cài bản Lessora mới nhất rồi mở lại app.\n",
  );
});
