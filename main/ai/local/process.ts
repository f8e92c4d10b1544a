/** Runs a program of the teacher's machine once, to its end, and leaves nothing of it running when it is stopped. */
import { type ChildProcess, spawn } from "node:child_process";
import { NdjsonLines } from "../ndjson-lines.ts";

/** A program, and the search path by which it finds the programs that it needs itself. */
export type Program = { file: string; path: string };

interface Launch {
  timeoutMs: number;
  signal?: AbortSignal;
  cwd?: string;
  env?: Record<string, string>;
  input?: string;
  /** The rest of a longer output is passed over. */
  maxOutput?: number;
  /** Hears each complete line of the output as it arrives. */
  onLine?(line: string): void;
}

export interface ProcessEnd {
  /** Set when it was we who ended it; whatever it says of its end then means nothing. */
  stopped?: "aborted" | "timeout";
  /** Null when it never started, or a signal ended it. */
  exitCode: number | null;
  stdout: string;
  /** Why it could not start, or else the end of its standard error: tools tell their failure last. */
  complaint: string;
}

export const DETAIL_MAX = 300;
/** The pipes of a program that has exited close at once, unless a child of its own holds them open. */
const PIPES_GRACE_MS = 1000;

/** Ends a process group once this process is gone, however that happens. Answers a function that calls it off. */
export type KillGroupAfterUs = (group: number) => () => void;
let killGroupAfterUs: KillGroupAfterUs | undefined;

/** The desktop knows how. It holds for the whole process. */
export function setGroupKiller(killer: KillGroupAfterUs) {
  killGroupAfterUs = killer;
}

export function runProcess(program: Program, args: string[], launch: Launch): Promise<ProcessEnd> {
  const { timeoutMs, signal, input = "", maxOutput = Number.POSITIVE_INFINITY, onLine } = launch;
  const end: ProcessEnd = { exitCode: null, stdout: "", complaint: "" };
  if (signal?.aborted) return Promise.resolve({ ...end, stopped: "aborted" });

  const { promise, resolve } = Promise.withResolvers<ProcessEnd>();
  let child: ChildProcess;
  try {
    child = start(program, args, launch);
  } catch (error) {
    return Promise.resolve({ ...end, complaint: (error as Error).message });
  }
  if (child.pid !== undefined) promise.then(killGroupAfterUs?.(child.pid));
  let timer = setTimeout(() => stop("timeout"), timeoutMs);
  const abort = () => stop("aborted");
  signal?.addEventListener("abort", abort);

  function stop(reason: ProcessEnd["stopped"]) {
    end.stopped ??= reason;
    killProcessTree(child);
  }

  function settle() {
    clearTimeout(timer);
    signal?.removeEventListener("abort", abort);
    child.stdout?.destroy();
    child.stderr?.destroy();
    resolve(end);
  }

  child.on("error", (error) => {
    end.complaint = error.message;
    settle();
  });
  child.on("exit", (exitCode) => {
    end.exitCode = exitCode;
    if (end.stopped) return settle();
    clearTimeout(timer);
    timer = setTimeout(() => {
      killProcessTree(child);
      // After one more look at the pipes: a busy process meets its timers before it reads.
      setImmediate(settle);
    }, PIPES_GRACE_MS);
  });
  child.on("close", settle);

  const lines = NdjsonLines();
  child.stdout?.setEncoding("utf8").on("data", (text: string) => {
    if (end.stdout.length < maxOutput) end.stdout += text;
    if (onLine) for (const line of lines.push(text)) onLine(line);
  });
  child.stderr?.setEncoding("utf8").on("data", (text: string) => {
    end.complaint = (end.complaint + text).slice(-DETAIL_MAX);
  });
  // A program that ends without reading its input says why by its exit.
  child.stdin?.on("error", () => {}).end(input);
  return promise;
}

function start({ file, path }: Program, args: string[], { cwd, env }: Launch): ChildProcess {
  const windows = process.platform === "win32";
  // Windows spells the variable as it likes, and would find it twice.
  const inherited = Object.entries(process.env).filter(([name]) => !windows || name.toUpperCase() !== "PATH");
  const options = { cwd, env: { ...Object.fromEntries(inherited), ...env, PATH: path }, windowsHide: true };
  if (windows && /\.(cmd|bat)$/i.test(file)) {
    return spawn([file, ...args].map(shellQuote).join(" "), { ...options, shell: true });
  }
  // In a process group of its own, which ends as one.
  return spawn(file, args, { ...options, detached: !windows });
}

/** One argument of a command line for the command shell of Windows. */
export function shellQuote(argument: string) {
  if (/^[^ \t"&|<>^()]+$/.test(argument)) return argument;
  return `"${argument.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\+)$/, "$1$1")}"`;
}

/** A tool is often only a wrapper around the program that does the work. */
function killProcessTree(child: ChildProcess) {
  const { pid } = child;
  const killAlone = () => child.kill("SIGKILL");
  if (pid === undefined) return;
  try {
    if (process.platform !== "win32") process.kill(-pid, "SIGKILL");
    else if (child.exitCode === null && child.signalCode === null) {
      spawn("taskkill", ["/pid", String(pid), "/T", "/F"], { stdio: "ignore", windowsHide: true })
        .on("error", killAlone)
        .on("exit", (code) => code !== 0 && killAlone());
    }
  } catch {
    killAlone();
  }
}
