/**
 * One Chromium, started for one purpose: driven over a pipe that no other program can reach, with its own profile folder
 * and with every road to a network closed. It ends when this process ends, however that happens.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { rmSync, statfsSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { BrowserError } from "./browser-error.ts";
import { emptyDiscardedProfile } from "./discarded-profile.ts";
import { setPreferences } from "./preferences.ts";
import { freeProfile } from "./profile-lock.ts";
import { Connection } from "./protocol.ts";
import { killGroupAfterUs, Watchdog } from "./watchdog.ts";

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
  /** The environment that the browser gets, this process's own by default. */
  env?: NodeJS.ProcessEnv;
  flags?: string[];
}

/** How long a browser may take to answer for the first time: a cold start on an old computer is slow. */
const START_MS = 30_000;
/** How long a browser may take to close before it is killed. */
const CLOSE_MS = 3000;
/** The first version that prints page numbers in margin boxes. */
const OLDEST_VERSION = 131;
/** With less shared memory than this, pages crash; Chromium can use ordinary files instead. */
const SHARED_MEMORY_BYTES = 512 * 2 ** 20;

const UNUSED_FEATURES = [
  "Translate",
  "MediaRouter",
  "OptimizationHints",
  "AutofillServerCommunication",
  // Every window, a hidden one too, would load the two pop-ups of an address bar: twice the work of all else in it.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
];

const FLAGS = [
  "--remote-debugging-pipe",
  // On Windows, an elevated browser and an Edge in a compatibility mode would start themselves anew, without the pipe.
  "--do-not-de-elevate",
  "--edge-skip-compat-layer-relaunch",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-component-update",
  "--disable-background-networking",
  "--disable-sync",
  "--disable-breakpad",
  `--disable-features=${UNUSED_FEATURES.join(",")}`,
  // Nothing secret is stored in the profile, and asking for the system's keyring would show a password prompt.
  "--password-store=basic",
  "--use-mock-keychain",
  // A page's storage reaches the disk within seconds. Otherwise a browser that is killed loses up to a minute of it.
  "--enable-aggressive-domstorage-flushing",
  "--blink-settings=preferredColorScheme=1",
  // Has the browser heed a page that forbids its frames to take the focus by themselves.
  "--enable-blink-features=BlockingFocusWithoutUserActivation",
  // Scenes are drawn without a graphics card too.
  "--enable-unsafe-swiftshader",
  // Megabytes for what a page's scripts make. With the usual few, garbage is collected while the page still opens.
  "--js-flags=--min-semi-space-size=16",
  // Without it, the browser warns above the page of some of the flags here.
  "--test-type",
  // Pages are answered over the pipe. These close the roads that do not pass there: sockets, preconnects, WebRTC.
  "--host-resolver-rules=MAP * ~NOTFOUND",
  "--proxy-server=http://127.0.0.1:9",
  "--proxy-bypass-list=<-loopback>",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
];

function hasLittleSharedMemory() {
  try {
    const { bavail, bsize } = statfsSync("/dev/shm");
    return bavail * bsize < SHARED_MEMORY_BYTES;
  } catch {
    return false;
  }
}

/**
 * Starts a browser that belongs to this process alone. Throws a `BrowserError` when there is no way to start; `ready` tells
 * whether the started browser can be used.
 */
export async function startBrowser(options: BrowserOptions) {
  const { platform } = process;
  const env = options.env ?? process.env;
  if (!options.headless && platform === "linux" && !env.DISPLAY && !env.WAYLAND_DISPLAY)
    throw new BrowserError("display");
  await freeProfile(options.profile);
  emptyDiscardedProfile(options.profile);
  setPreferences(options.profile);
  const reports = join(options.profile, "reports");
  rmSync(reports, { recursive: true, force: true });
  const root = process.getuid?.() === 0;
  const flags = [
    ...FLAGS,
    `--user-data-dir=${options.profile}`,
    ...(options.language ? [`--lang=${options.language}`] : []),
    ...(options.headless ? ["--headless=new"] : []),
    // Chromium refuses to run its sandbox as root.
    ...(root ? ["--no-sandbox"] : []),
    ...(hasLittleSharedMemory() ? ["--disable-dev-shm-usage"] : []),
    ...(options.flags ?? []),
    options.app ? `--app=${options.app}` : "--no-startup-window",
  ];
  const child: ChildProcess = spawn(options.executable, flags, {
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    // A group of its own: Ctrl+C in a terminal reaches this process alone, which then closes the browser in order.
    detached: platform !== "win32",
    env: {
      ...env,
      ...(options.language ? { LANGUAGE: options.language } : {}),
      // A page that crashes leaves a copy of its memory. Among the reports of the user's own browser, that one might send it.
      CHROME_CONFIG_HOME: reports,
      CHROME_HEADLESS: "1",
    },
  });
  const connection = Connection(child.stdio[4] as Readable, child.stdio[3] as Writable);

  let complaints = "";
  const forbidden = Promise.withResolvers<never>();
  child.stderr!.setEncoding("utf8").on("data", (text: string) => {
    // Only what is said at the start can explain why there is no window.
    if (complaints.length < 4000) complaints += text;
    // A policy may come from the school's server, and stand nowhere on this computer.
    if (complaints.includes("disallowed by the system admin")) forbidden.reject(new BrowserError("policy"));
  });

  const ended = new Promise<void>((resolve) => {
    child.once("exit", () => resolve());
    child.once("error", (error) => {
      complaints += error.message;
      resolve();
    });
  }).then(() => emptyDiscardedProfile(options.profile));

  function kill() {
    if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
    try {
      process.kill(platform === "win32" ? child.pid : -child.pid, "SIGKILL");
    } catch {
      child.kill("SIGKILL");
    }
  }

  if (child.pid !== undefined) ended.then(killGroupAfterUs(child.pid));

  let hung = false;
  const watchdog = Watchdog(
    () => connection.browser.send("Browser.getVersion"),
    () => {
      hung = true;
      kill();
    },
  );

  const failure = () => new BrowserError("ended", complaints.trim());

  async function firstAnswer() {
    let late: NodeJS.Timeout | undefined;
    try {
      const { product } = await Promise.race([
        connection.browser.send("Browser.getVersion").catch(() => ended.then(() => Promise.reject(failure()))),
        forbidden.promise,
        new Promise<never>((_, reject) => {
          late = setTimeout(() => reject(new BrowserError("silent")), START_MS);
        }),
      ]);
      if (Number(/\/(\d+)/.exec(product)?.[1]) < OLDEST_VERSION) throw new BrowserError("old", product);
    } catch (error) {
      kill();
      throw error;
    } finally {
      clearTimeout(late);
    }
  }
  const ready = firstAnswer();
  // Whoever uses the browser awaits it; one that is closed before is no fault.
  ready.catch(() => {});

  return {
    ...connection,
    ready,
    /** Settles once the browser's process has ended, for whatever reason. */
    ended,
    /** Whether it has ended otherwise than by being closed. */
    hasDied: () => Boolean(child.exitCode || child.signalCode),
    /** Until `done` settles, a page runs that cannot be trusted: a browser that stops answering meanwhile is killed. */
    watchUntil: (done: Promise<unknown>) => watchdog(Promise.race([done, ended])),
    /** Whether it was killed for that. */
    hasHung: () => hung,
    kill,
    async close() {
      const late = setTimeout(kill, CLOSE_MS);
      connection.browser.send("Browser.close").catch(() => {});
      await ended;
      clearTimeout(late);
    },
  };
}
export type Browser = Awaited<ReturnType<typeof startBrowser>>;
