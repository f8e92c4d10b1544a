import { spawn } from "node:child_process";

let planned = false;

/** Starts this program again, with the same arguments, when this process ends in order. */
export function relaunchOnExit() {
  if (planned) return;
  planned = true;
  const args = [...process.execArgv, ...process.argv.slice(1)];
  process.once("exit", () => {
    // Without this process's terminal, which may close with it.
    spawn(process.execPath, args, { detached: true, stdio: "ignore" }).unref();
  });
}
