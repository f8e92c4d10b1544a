import { spawn } from "node:child_process";

let planned = false;

/** Starts this program again when this process ends in order: by its launcher, or else with the same arguments. */
export function relaunchOnExit(launcher?: string) {
  if (planned) return;
  planned = true;
  const args = launcher ? [] : [...process.execArgv, ...process.argv.slice(1)];
  process.once("exit", () => {
    // Without this process's terminal, which may close with it.
    spawn(launcher ?? process.execPath, args, { detached: true, stdio: "ignore" }).unref();
  });
}
