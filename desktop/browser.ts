/**
 * One Chromium, started for one purpose: driven over a pipe that no other program can reach, with its own profile folder
 * and with every road to a network closed. It ends when this process ends, however that happens.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable, Writable } from "node:stream";
import { Connection } from "./protocol.ts";

export interface BrowserOptions {
  /** Path of the browser program. */
  executable: string;
  /** Folder for what the browser keeps. Two running browsers never share one. */
  profile: string;
  headless?: boolean;
  /** Language of the few texts that come from the browser itself, such as "vi". */
  language?: string;
  /** Address of a first window without tabs or address bar. Without it no window opens. */
  app?: string;
  flags?: string[];
}

/** How long a browser may take to close before it is killed. */
const CLOSE_MS = 3000;

const FLAGS = [
  "--remote-debugging-pipe",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-component-update",
  "--disable-background-networking",
  "--disable-sync",
  "--disable-breakpad",
  "--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication",
  // Nothing secret is stored in the profile, and asking for the system's keyring would show a password prompt.
  "--password-store=basic",
  "--use-mock-keychain",
  "--blink-settings=preferredColorScheme=1",
  // Pages are answered over the pipe. These close the roads that do not pass there: sockets, preconnects, WebRTC.
  "--host-resolver-rules=MAP * ~NOTFOUND",
  "--proxy-server=http://127.0.0.1:9",
  "--proxy-bypass-list=<-loopback>",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
];

export function startBrowser(options: BrowserOptions) {
  const root = process.getuid?.() === 0;
  const flags = [
    ...FLAGS,
    `--user-data-dir=${options.profile}`,
    ...(options.language ? [`--lang=${options.language}`] : []),
    ...(options.headless ? ["--headless=new"] : []),
    // Chromium refuses to run its sandbox as root; the second flag keeps it from saying so above the page.
    ...(root ? ["--no-sandbox", "--test-type"] : []),
    ...(options.flags ?? []),
    options.app ? `--app=${options.app}` : "--no-startup-window",
  ];
  const child: ChildProcess = spawn(options.executable, flags, {
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    // A group of its own: Ctrl+C in a terminal reaches this process alone, which then closes the browser in order.
    detached: process.platform !== "win32",
    env: { ...process.env, ...(options.language ? { LANGUAGE: options.language } : {}) },
  });
  const connection = Connection(child.stdio[4] as Readable, child.stdio[3] as Writable);

  let complaints = "";
  child.stderr!.setEncoding("utf8").on("data", (text: string) => {
    complaints = (complaints + text).slice(-4000);
  });

  const ended = new Promise<void>((resolve) => {
    child.once("exit", () => resolve());
    child.once("error", (error) => {
      complaints += error.message;
      resolve();
    });
  });

  function kill() {
    if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
    try {
      process.kill(process.platform === "win32" ? child.pid : -child.pid, "SIGKILL");
    } catch {
      child.kill("SIGKILL");
    }
  }

  return {
    ...connection,
    /** Settles once the browser's process has ended, for whatever reason. */
    ended,
    /** What the browser last wrote to its error output. */
    complaints: () => complaints,
    kill,
    async close() {
      const late = setTimeout(kill, CLOSE_MS);
      connection.browser.send("Browser.close").catch(() => {});
      await ended;
      clearTimeout(late);
    },
  };
}
export type Browser = ReturnType<typeof startBrowser>;

/** Waits for the first answer of a browser; rejects when it ends or stays silent. */
export async function browserAnswers(browser: Browser, timeoutMs: number) {
  const answer = browser.browser.send("Browser.getVersion");
  const silent = new AbortController();
  try {
    return await Promise.race([
      answer,
      browser.ended.then(() => {
        throw new Error(`The browser ended at once: ${browser.complaints().trim().split("\n").at(-1)}`);
      }),
      once(AbortSignal.any([AbortSignal.timeout(timeoutMs), silent.signal]), "abort").then(() => {
        throw new Error("The browser does not answer.");
      }),
    ]);
  } finally {
    silent.abort();
  }
}
