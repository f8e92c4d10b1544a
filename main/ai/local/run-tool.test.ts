import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { type StandIn, standInTool } from "../../testing/stand-in-tools.ts";
import { detectLocalTools, type LocalTool, loginShellPath } from "./find-tool.ts";
import { runProcess, shellQuote } from "./process.ts";
import { type LocalRequest, runLocalTool } from "./run-tool.ts";

function installed(name: LocalTool, standIn: StandIn) {
  const tool = standInTool(name, standIn);
  const request = { system: "Vai trò", user: "Câu hỏi @/etc/passwd", signal: new AbortController().signal };
  return {
    ...tool,
    run: (more: Partial<LocalRequest> = {}) => runLocalTool(name, { ...request, ...more }, tool.searchPath),
  };
}

const result = (fields: object) => `print(${JSON.stringify({ type: "result", subtype: "success", ...fields })});`;
const event = (type: string, delta: object) =>
  `print(${JSON.stringify({ type: "stream_event", event: { type, delta } })});`;
const delta = (text: string) => event("content_block_delta", { type: "text_delta", text });
const stopped = (stop_reason: string) => event("message_delta", { stop_reason });
const exit = (code: number) => `process.exitCode = ${code};`;
const failed = (detail: unknown, exitCode?: number) => ({ ok: false, reason: "failed", detail, exitCode });

describe.skipIf(process.platform === "win32")("a tool", () => {
  test.each([
    ["  --safe-mode\n  --strict-mcp-config\n  --effort <level>", ["--safe-mode", "--effort", "high"], []],
    ["  --strict-mcp-config\n  --safe-mode-x\n  see --effort", ["--strict-mcp-config"], []],
    ["Usage: claude", ["--strict-mcp-config"], ["empty"]],
    [undefined, ["--strict-mcp-config"], ["error"]],
  ])("claude with the help %j", async (help, optional, failures) => {
    const claude = installed("claude", { help, script: result({ result: "Đáp" }) });
    const heard: string[] = [];
    expect(await claude.run({ effort: "high", onProbeFailure: (why) => heard.push(why) })).toEqual({
      ok: true,
      text: "Đáp",
    });
    const [{ args, cwd, ...run }] = claude.runs() as [ReturnType<typeof claude.runs>[number]];
    expect(args).toEqual([
      ...["-p", "--output-format", "json", "--system-prompt-file", expect.stringMatching(/lessora-ai-.*system\.md$/)],
      ...["--tools", "", "--no-session-persistence", ...optional],
    ]);
    const env = { CLAUDE_CODE_DISABLE_ATTACHMENTS: "1", PATH: claude.folder };
    expect(run).toMatchObject({ system: "Vai trò", input: "Câu hỏi @/etc/passwd", env });
    expect([heard, existsSync(cwd)]).toEqual([failures, false]);
  });

  const LOGGED_OUT = { is_error: true, result: "Not logged in · Please run /login" };

  test.each([
    ["is logged out", result(LOGGED_OUT) + exit(1), failed(LOGGED_OUT.result, 1)],
    [
      "is at its limit, and exits with 0",
      result({ is_error: true, api_error_status: 429, result: "Limit" }),
      failed("Limit"),
    ],
    ["answers, and exits with 1", result({ result: "Đáp" }) + exit(1), { ok: true, text: "Đáp" }],
    ["prints a list", `print([{ type: "system" }, { type: "result", result: "Đáp" }]);`, { ok: true, text: "Đáp" }],
    [
      "prints more after its result",
      `${result({ result: "Đáp" })} print({ type: "system" }); console.log("{ update available");`,
      { ok: true, text: "Đáp" },
    ],
    ["prints no JSON", `console.log("Oops");`, failed("Oops\n")],
    ["has a blank result", result({ result: " " }), failed("empty")],
    ["says nothing", exit(3), failed("exit 3", 3)],
  ])("claude that %s", async (_, script, outcome) => {
    expect(await installed("claude", { script }).run()).toEqual(outcome);
  });

  test("claude streams its text, which stands for an empty result, and tells why it stopped", async () => {
    const script = [delta("Xin "), stopped("end_turn"), delta("chào"), stopped("max_tokens"), result({ result: "" })];
    const heard: string[] = [];
    const outcome = await installed("claude", { script: script.join("") }).run({ onText: (text) => heard.push(text) });
    expect([heard, outcome]).toEqual([["Xin ", "chào"], { ok: true, text: "Xin chào", stop: "max_tokens" }]);
  });

  test("codex gets the prompt before the turn, and none of its tools", async () => {
    const codex = installed("codex", {
      help: "Options:\n      --ephemeral\n",
      script: `answer("Đáp"); console.log("log");`,
    });
    expect(await codex.run()).toEqual({ ok: true, text: "Đáp" });
    const { args, input } = codex.runs()[0]!;
    expect(input).toBe("Vai trò\n\n---\n\nCâu hỏi @/etc/passwd");
    expect(args.join(" ").replace(/\S*answer\.md/, "FILE")).toBe(
      "exec --skip-git-repo-check --sandbox read-only --color never -c features.shell_tool=false " +
        "-c features.unified_exec=false -c features.view_image=false -c web_search=disabled --ephemeral " +
        "--output-last-message FILE -",
    );
  });

  const UNAUTHORIZED = `console.error("workdir: x\\n".repeat(99) + input + "\\nERROR: 401"); console.log("thinking"); ${exit(1)}`;

  test.each([
    ["writes no file", `console.log("Đáp");`, { ok: true, text: "Đáp\n" }],
    ["leaves its file empty", `answer(""); console.log("Đáp");`, failed("empty")],
    ["fails after printing something", UNAUTHORIZED, failed(expect.stringMatching(/^.{289}ERROR: 401\n$/s), 1)],
    ["fails after its answer", `answer("Đáp"); ${exit(1)}`, { ok: true, text: "Đáp" }],
  ])("codex that %s", async (_, script, outcome) => {
    expect(await installed("codex", { script }).run()).toEqual(outcome);
  });

  /** Starts the real program beside itself, on the same pipes, as the wrapper of a package does. */
  const wrapper = (pidFile: string) => `
    const program = require("node:child_process").spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"], { stdio: "inherit" });
    process.on("SIGTERM", () => process.exit(0));
    fs.writeFileSync(${JSON.stringify(pidFile)}, String(program.pid));`;
  const pidIn = (file: string) => (existsSync(file) ? Number(readFileSync(file, "utf8")) : 0);
  function isAlive(pid: number) {
    try {
      // Where nobody buries an orphan, it stays listed as a zombie.
      return (
        process.kill(pid, 0) &&
        !(process.platform === "linux" && /\) Z/.test(readFileSync(`/proc/${pid}/stat`, "utf8")))
      );
    } catch {
      return false;
    }
  }
  const PATIENCE = { timeout: 20_000 };

  test("that is cancelled ends with all that it started", async () => {
    const pidFile = join(testFolder(), "pid");
    const codex = installed("codex", { script: wrapper(pidFile) });
    const cancel = new AbortController();
    const running = codex.run({ signal: cancel.signal });
    await expect.poll(() => pidIn(pidFile), PATIENCE).toBeGreaterThan(0);
    cancel.abort();
    expect(await running).toEqual({ ok: false, reason: "aborted", detail: "" });
    await expect.poll(() => isAlive(pidIn(pidFile)), PATIENCE).toBe(false);
    expect(existsSync(codex.runs()[0]!.cwd)).toBe(false);
  });

  test("that exits while a child holds its pipes has answered", async () => {
    const pidFile = join(testFolder(), "pid");
    const codex = installed("codex", { script: `${wrapper(pidFile)} answer("Đáp"); process.exit(0);` });
    expect(await codex.run()).toEqual({ ok: true, text: "Đáp" });
    await expect.poll(() => isAlive(pidIn(pidFile)), PATIENCE).toBe(false);
  });

  test("that takes too long is ended", async () => {
    const program = { file: process.execPath, path: "" };
    const end = await runProcess(program, ["-e", "setInterval(() => {}, 1000)"], { timeoutMs: 10 });
    expect(end.stopped).toBe("timeout");
  });

  test("is found by its file alone, and fails when that cannot be started", async () => {
    const folder = testFolder();
    writeFileSync(join(folder, "codex"), "");
    const searchPath = async () => folder;
    const request = { system: "", user: "", signal: new AbortController().signal };
    expect(await detectLocalTools(searchPath)).toEqual({ claude: false, codex: true });
    expect(await runLocalTool("claude", request, searchPath)).toEqual({
      ok: false,
      reason: "missing",
      detail: "claude",
    });
    expect(await runLocalTool("codex", request, searchPath)).toEqual(failed(expect.stringContaining("EACCES")));
  });

  test("is looked for on the path of a login shell that greets", async () => {
    const shell = join(testFolder(), "shell");
    writeFileSync(shell, '#!/bin/sh\necho Chào; PATH=/opt/x:/opt/y; eval "$2"; echo Tạm biệt', { mode: 0o755 });
    expect([await loginShellPath(shell), await loginShellPath(`${shell}-gone`)]).toEqual(["/opt/x:/opt/y", ""]);
  });
});

test.each([
  ["abc", "abc"],
  ["", '""'],
  ["a&b", '"a&b"'],
  ['a\\"b', '"a\\\\\\"b"'],
  ["C:\\Cô Lan\\", '"C:\\Cô Lan\\\\"'],
])("for the command shell of Windows, %j is %j", (argument, quoted) => expect(shellQuote(argument)).toBe(quoted));
