/** Programs of the operating system that do a job for us. What they are told always travels as data, never as code. */
import { execFile } from "node:child_process";

export interface Ended {
  code: number;
  output: string;
  complaints: string;
}

/** Runs a program to its end, whatever its exit code. Rejects when it cannot be started. It never outlives this process. */
export function run(program: string, args: string[], options: { input?: string; env?: NodeJS.ProcessEnv } = {}) {
  return new Promise<Ended>((resolve, reject) => {
    const env = { ...process.env, ...options.env };
    const child = execFile(program, args, { encoding: "utf8", windowsHide: true, env }, (error, output, complaints) => {
      process.off("exit", end);
      if (typeof error?.code === "string") reject(error);
      else resolve({ code: error ? (error.code ?? 1) : 0, output, complaints });
    });
    const end = () => void child.kill();
    process.once("exit", end);
    // A program that ends without reading is no fault of ours.
    child.stdin?.on("error", () => {}).end(options.input);
  });
}

/** The script finds `data` in `argv`, from item 1 on. */
export const runAppleScript = (script: string, data: string[]) =>
  run("/usr/bin/osascript", ["-", ...data], { input: script });

/** The script finds `data` in `$data`; what it gives to `Answer` is the output. */
export function runPowerShell(script: string, data: Record<string, unknown>) {
  const whole = `
    $ErrorActionPreference = 'Stop'
    $data = $env:OS_SCRIPT_DATA | ConvertFrom-Json
    function Answer([string] $text) {
      $bytes = [Text.Encoding]::UTF8.GetBytes($text)
      [Console]::OpenStandardOutput().Write($bytes, 0, $bytes.Length)
    }
    Add-Type -AssemblyName System.Windows.Forms
    # Nothing else would bring a dialog in front of the other windows.
    $owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0; StartPosition = 'CenterScreen' }
    # The first window of a program that starts hidden stays hidden: this one is shown twice.
    $owner.Show()
    $owner.Hide()
    $owner.Show()
    $owner.Activate()
    ${script}`;
  const encoded = Buffer.from(whole, "utf16le").toString("base64");
  return run("powershell.exe", ["-NoProfile", "-Sta", "-EncodedCommand", encoded], {
    env: { OS_SCRIPT_DATA: JSON.stringify(data) },
  });
}
