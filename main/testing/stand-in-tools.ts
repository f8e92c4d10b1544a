/**
 * Scripts that stand in for the AI tools of the command line, and behave as those are known to. They lie in a folder of
 * the test's own, which is all of its search path: no test starts a real tool.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { testFolder } from "#data/testing/store.ts";
import type { LocalTool } from "../ai/local/find-tool.ts";

/** What a stand-in was started with. */
type ToolRun = { args: string[]; input: string; cwd: string; system?: string; env: Record<string, string> };

export interface StandIn {
  /** Without it, asking for help fails. */
  help?: string;
  /** JavaScript; it has `args`, `input`, `fs`, `print(record)` for a line of JSON, and `answer(text)` for the file. */
  script: string;
}

const PRELUDE = `
const fs = require("node:fs");
const args = process.argv.slice(2);
const after = (option) => args[args.indexOf(option) + 1];
const print = (record) => fs.writeSync(1, JSON.stringify(record) + "\\n");
const answer = (text) => fs.writeFileSync(after("--output-last-message"), text);
if (args.includes("--help")) {
  fs.writeSync(1, help ?? "");
  process.exit(help === undefined ? 2 : 0);
}
if (args.includes("stream-json") && !args.includes("--verbose")) {
  console.error("Error: When using --print, --output-format=stream-json requires --verbose");
  process.exit(1);
}
const input = fs.readFileSync(0, "utf8");
const system = args.includes("--system-prompt-file") ? fs.readFileSync(after("--system-prompt-file"), "utf8") : undefined;
fs.appendFileSync(__filename + ".runs", JSON.stringify({ args, input, system, cwd: process.cwd(), env: process.env }) + "\\n");
`;

export function standInTool(tool: LocalTool, { help, script }: StandIn) {
  const folder = testFolder();
  const file = join(folder, tool);
  writeFileSync(file, `#!${process.execPath}\nconst help = ${JSON.stringify(help)};${PRELUDE}${script}`, {
    mode: 0o755,
  });
  // As npm installs a tool there.
  if (process.platform === "win32") writeFileSync(`${file}.cmd`, `@"${process.execPath}" "%~dp0${tool}" %*\r\n`);
  return {
    folder,
    searchPath: async () => folder,
    runs(): ToolRun[] {
      const lines = existsSync(`${file}.runs`) ? readFileSync(`${file}.runs`, "utf8").split("\n") : [];
      return lines.slice(0, -1).map((line) => JSON.parse(line));
    },
  };
}
