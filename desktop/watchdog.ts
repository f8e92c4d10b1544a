/**
 * A page can flood its browser with messages until that answers nobody, notices nothing and grows without bound. These
 * see to it that such a browser ends, while this process lives and when it is gone, and so does a frame that runs away.
 */
import { execFile, spawn } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import type { Session } from "./protocol.ts";

const BEAT_MS = 1000;
/** Beats, not seconds: the time in which the computer slept or this process was busy does not count against a browser. */
const SILENT_BEATS = 10;

/** Calls `onSilent` when what it asks has stopped answering. It only asks while somebody holds it to. */
export function Watchdog(ask: () => Promise<unknown>, onSilent: () => void, silentBeats = SILENT_BEATS) {
  let holders = 0;
  let timer: NodeJS.Timeout | undefined;
  /** For how many beats the last question has been open. */
  let waiting: number | undefined;

  function stop() {
    clearInterval(timer);
    timer = undefined;
  }

  function onAnswer() {
    waiting = undefined;
    // Not before an answer: what the last holder watched may have left a flood behind.
    if (holders === 0) stop();
  }

  function beat() {
    if (waiting === undefined) {
      waiting = 0;
      // What is gone refuses the question, and needs no ending either.
      ask().then(onAnswer, onAnswer);
    } else if (++waiting >= silentBeats) {
      stop();
      onSilent();
    }
  }

  /** Watches until `done` settles. */
  return (done: Promise<unknown>) => {
    holders += 1;
    timer ??= setInterval(beat, BEAT_MS).unref();
    done.then(() => (holders -= 1));
  };
}

/** A frame that hangs may take a hundred megabytes with every beat. */
const SILENT_FRAME_BEATS = 8;

/** What the scripts of a frame may hold: a quarter of a school computer's memory, and many times what a sound one needs. */
const FRAME_BYTES = 2 ** 30;

/** An older browser tells only the first of these. */
async function heldBytes(frame: Session) {
  const { usedSize, embedderHeapUsedSize = 0, backingStorageSize = 0 } = await frame.send("Runtime.getHeapUsage");
  return usedSize + embedderHeapUsedSize + backingStorageSize;
}

/**
 * Ends the process of a frame that gives no sign of life, or takes ever more memory. A beat counts only once the page around
 * it has answered: where the whole computer is slow or just waking, it is not the frame's fault.
 */
export async function endWhenRunaway(frame: Session, page: Session, gone: Promise<unknown>) {
  const askPage = () => page.send("Runtime.evaluate", { expression: "0" });
  // A frame that answers may still flood its page with messages until that answers nobody.
  Watchdog(askPage, () => frame.tell("Page.crash"), SILENT_FRAME_BEATS)(gone);
  let watching = true;
  gone.then(() => (watching = false));
  let waiting: number | undefined;
  let held = 0;
  function onAnswer(bytes: number) {
    waiting = undefined;
    held = bytes;
  }
  while (watching) {
    if (held > FRAME_BYTES) return frame.tell("Page.crash");
    if (waiting === undefined) {
      waiting = 0;
      heldBytes(frame).then(onAnswer, () => onAnswer(0));
    } else if (++waiting >= SILENT_FRAME_BEATS) return frame.tell("Page.crash");
    await sleep(BEAT_MS, undefined, { ref: false });
    await askPage().catch(() => {});
  }
}

/** What a page of its own may hold: to draw a page that was scanned at 600 dots per inch takes 0.8 gigabytes. */
const PAGE_BYTES = 2 ** 31;
const WEIGHING_MS = 2000;

/** The processes of this computer by id, with the kilobytes that each holds, as the system's own tool lists them. */
async function weighProcesses() {
  const windows = process.platform === "win32";
  const list = promisify(execFile);
  const { stdout } = await (windows ? list("tasklist", ["/fo", "csv", "/nh"]) : list("ps", ["-eo", "pid=,rss="]));
  return new Map(
    stdout.split("\n").map((line) => {
      const fields = windows ? line.split('","').slice(1) : line.trim().split(/ +/);
      return [Number(fields[0]), Number(fields.at(-1)?.replace(/\D/g, ""))];
    }),
  );
}

/** Ends the process of a page that takes ever more memory. One that computes answers no question, so the system is asked. */
export async function endHeavyPages(browser: Session, ended: Promise<unknown>) {
  let watching = true;
  ended.then(() => (watching = false));
  while (watching) {
    await sleep(WEIGHING_MS, undefined, { ref: false });
    try {
      const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
      const held = await weighProcesses();
      for (const { type, id } of processInfo) {
        if (type === "renderer" && held.get(id)! * 1024 > PAGE_BYTES) process.kill(id, "SIGKILL");
      }
    } catch {
      // The browser or the page has just ended, or the system has no such tool.
    }
  }
}

/** A browser that still hears its pipe close ends by itself in this time. */
const GRACE_SECONDS = 2;

/**
 * Kills a process group soon after this process has ended, however it ended: a shell waits for the end of a pipe that only
 * this process holds. Windows does the same by itself. Answers a function that calls it off.
 */
export function killGroupAfterUs(group: number) {
  if (process.platform === "win32") return () => {};
  const script = `read _; sleep ${GRACE_SECONDS}; kill -s KILL -- "-$0"`;
  const waiter = spawn("/bin/sh", ["-c", script, String(group)], {
    stdio: ["pipe", "ignore", "ignore"],
    detached: true,
  });
  // Without a shell, the browser still ends with its pipe whenever it can.
  waiter.on("error", () => {}).unref();
  return () => void waiter.kill("SIGKILL");
}
