/**
 * Finds an AI tool of the command line. An application that was started by a click does not have the search path of the
 * teacher's terminal, so the login shell is asked for it, and the usual folders are looked into as well.
 */
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join, resolve } from "node:path";
import type { AiSource } from "#core/ai/source.ts";
import { type Program, runProcess } from "./process.ts";

export type LocalTool = Exclude<AiSource, "server">;
type SearchPath = () => Promise<string>;

const SHELL_TIMEOUT_MS = 5000;
const isWindows = process.platform === "win32";

/** Empty when the shell does not tell. The markers part the answer from whatever else a login prints. */
export async function loginShellPath(shell = process.env.SHELL ?? "/bin/zsh") {
  if (isWindows) return "";
  const program = { file: shell, path: process.env.PATH ?? "" };
  const end = await runProcess(program, ["-ilc", 'printf "__PATH__%s__PATH__" "$PATH"'], {
    timeoutMs: SHELL_TIMEOUT_MS,
  });
  return (end.exitCode === 0 && /__PATH__(.*)__PATH__/s.exec(end.stdout)?.[1]) || "";
}

/** Where the installers of these tools put them. */
function commonToolFolders() {
  const home = (...names: string[]) => join(homedir(), ...names);
  const { APPDATA = home("AppData", "Roaming"), LOCALAPPDATA = home("AppData", "Local") } = process.env;
  if (isWindows) {
    return [home(".local", "bin"), join(APPDATA, "npm"), join(LOCALAPPDATA, "Programs", "claude"), home(".bun", "bin")];
  }
  return [
    home(".local/bin"),
    home(".claude/local"),
    "/opt/homebrew/bin",
    "/usr/local/bin",
    home(".npm-global/bin"),
    home(".bun/bin"),
    home(".volta/bin"),
    home(".cargo/bin"),
  ];
}

let shellPath: Promise<string> | undefined;

export const toolSearchPath: SearchPath = async () => {
  shellPath ??= loginShellPath();
  const lists = [await shellPath, process.env.PATH ?? "", ...commonToolFolders()];
  return [...new Set(lists.flatMap((list) => list.split(delimiter)).filter(Boolean))].join(delimiter);
};

export async function findLocalTool(name: LocalTool, searchPath = toolSearchPath): Promise<Program | null> {
  const path = await searchPath();
  const names = isWindows ? [`${name}.exe`, `${name}.cmd`] : [name];
  const file = path
    .split(delimiter)
    .flatMap((folder) => names.map((name) => resolve(folder, name)))
    .find((candidate) => existsSync(candidate));
  return file === undefined ? null : { file, path };
}

/** Which of the tools this machine has. None of them is started for it. */
export async function detectLocalTools(searchPath = toolSearchPath) {
  const [claude, codex] = await Promise.all([findLocalTool("claude", searchPath), findLocalTool("codex", searchPath)]);
  return { claude: claude !== null, codex: codex !== null };
}
