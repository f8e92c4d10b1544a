/**
 * Runs an installed build for Linux by its launcher. The build has no door for tests, so the test brings a desktop of its
 * own: a browser that shows nothing and opens a port to drive it by, and file dialogs that answer what they were told to.
 */
import { spawn } from "node:child_process";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import puppeteer, { type Browser } from "puppeteer-core";
import { vi } from "vitest";
import { findBrowser } from "#desktop/find-browser.ts";

/** For what takes a second or two on a quiet machine. */
export const PATIENTLY = { timeout: 120_000, interval: 100 };

/** A process that has ended may stay listed, but without its command line. */
function isRunning(pid: number) {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, "utf8").includes("app/entry.mjs");
  } catch {
    return false;
  }
}

export function TestDesktop(folder: string) {
  const programs = join(folder, "programs");
  const userData = join(folder, "Lessora");
  const portFile = join(userData, "browser/DevToolsActivePort");
  const pidFile = join(folder, "pid");
  const choiceFile = join(folder, "choice");

  mkdirSync(programs, { recursive: true });
  const program = (name: string, script: string) =>
    writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  program("zenity", `cat '${choiceFile}'`);
  program(
    "browser",
    `echo $PPID > '${pidFile}.new' && mv '${pidFile}.new' '${pidFile}'
     unset DISPLAY
     exec '${findBrowser(process.env.LESSORA_BROWSER)}' --headless=new --remote-debugging-port=0 "$@"`,
  );
  const env = {
    HOME: folder,
    XDG_CONFIG_HOME: folder,
    PATH: `${programs}:/usr/bin:/bin`,
    DISPLAY: ":none",
    LESSORA_BROWSER: join(programs, "browser"),
  };

  const runningPid = () => Number(readFileSync(pidFile, "utf8"));
  let driver: Browser | undefined;

  /** The window of the run that has just begun, whoever began it. */
  async function window() {
    // The file may still be that of a start that failed.
    driver = await vi.waitFor(() => {
      const [, port, path] = /(\d+)\n(.{40,})/.exec(readFileSync(portFile, "utf8"))!;
      const browserWSEndpoint = `ws://127.0.0.1:${port}${path}`;
      return puppeteer.connect({ browserWSEndpoint, defaultViewport: null, protocolTimeout: 0 });
    }, PATIENTLY);
    rmSync(portFile);
    const target = await driver.waitForTarget((one) => one.url().includes("app.lessora.invalid"), PATIENTLY);
    const page = await target.asPage();
    page.setDefaultTimeout(PATIENTLY.timeout);
    await page.waitForSelector("button");
    const pid = runningPid();
    return { page, pid, ended: () => vi.waitUntil(() => !isRunning(pid), PATIENTLY) };
  }

  function launch(launcher: string) {
    spawn(launcher, { env, cwd: folder, stdio: ["ignore", "inherit", "inherit"] });
  }

  return {
    userData,
    window,
    launch,
    start(launcher: string) {
      launch(launcher);
      return window();
    },
    /** What the teacher chooses in the next file dialog. */
    choose: (path: string) => writeFileSync(choiceFile, path),
    /** Until the answered function is called, a program of the system does nothing but wait for its caller's end. */
    holdUp(name: string) {
      program(name, "exec cat");
      return () => rmSync(join(programs, name));
    },
    /** Ends what a failed test has left running. */
    async close() {
      await driver?.disconnect();
      if (driver && isRunning(runningPid())) process.kill(runningPid(), "SIGKILL");
    },
  };
}
