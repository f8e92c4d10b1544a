/*
 * Starts real browsers on throwaway profiles and checks what they leave behind: processes, files
 * and locks. Most tests await `ready` before they look at anything, because `startBrowser` returns
 * before the browser has answered. The profile folders are collected in one list, which is emptied
 * after each test.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { startBrowser } from "./browser.ts";
import { findBrowser } from "./find-browser.ts";

const folders: string[] = [];
function newProfile() {
  folders.push(mkdtempSync(join(tmpdir(), "browser-")));
  return folders.at(-1)!;
}
// `splice(0)` empties the list as it hands it over, so no folder is removed twice. The retries
// help where a file is still held for a moment.
afterEach(() => {
  for (const folder of folders.splice(0))
    rmSync(folder, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 });
});

const isRunning = (pid: number) => {
  try {
    // Signal 0 delivers nothing and only checks that the process can be signalled; it throws when
    // there is none.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test.each([
  ["a browser", 0],
  ["a browser that notices nothing", "SIGSTOP"],
])("an application that is killed takes %s with it, and the next start is clean", async (_, signal) => {
  const profile = newProfile();
  // Inline code has no file of its own to resolve a relative import from, hence the absolute URL.
  const script = `
    import { startBrowser } from ${JSON.stringify(new URL("./browser.ts", import.meta.url))};
    const browser = await startBrowser(${JSON.stringify({ executable: findBrowser(), profile, headless: true, app: "data:,x" })});
    await browser.ready;
    console.log("ready");`;
  const application = spawn(process.execPath, ["--input-type=module", "-e", script], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The first output is "ready", so the browser is up and its lock exists before the next line
  // reads it.
  await once(application.stdout, "data");
  // The lock is a link to "host-pid". A host name may hold hyphens itself, so the number is what
  // follows the last one: "my-pc-4711" gives 4711.
  const pid = Number(readlinkSync(join(profile, "SingletonLock")).split("-").at(-1));
  expect(isRunning(pid)).toBe(true);
  // A stopped browser cannot react when its pipe closes, so something else has to end it. Signal 0
  // leaves the other one running.
  process.kill(pid, signal);
  // SIGKILL leaves the application no moment to clean up.
  application.kill("SIGKILL");
  // The next start waits for the old browser's end by itself.
  const next = await startBrowser({ executable: findBrowser(), profile, headless: true });
  await next.ready;
  await expect.poll(() => isRunning(pid)).toBe(false);
  await next.close();
});

test("the browser stores nothing that is typed, and nothing outside its profile, whose settings it keeps", async () => {
  const [profile, userConfig] = [newProfile(), newProfile()];
  const file = join(profile, "Default", "Preferences");
  mkdirSync(join(profile, "Default"));
  writeFileSync(file, JSON.stringify({ autofill: { profile_enabled: true }, intl: { selected_languages: "vi" } }));
  // An empty folder stands in for the user's configuration, so whatever the browser writes there
  // shows up below.
  const env = { ...process.env, XDG_CONFIG_HOME: userConfig };
  const browser = await startBrowser({ executable: findBrowser(), profile, headless: true, env });
  await browser.ready;
  await browser.close();
  expect(readdirSync(userConfig)).toEqual([]);
  expect(JSON.parse(readFileSync(file, "utf8"))).toMatchObject({
    autofill: { profile_enabled: false },
    intl: { selected_languages: "vi" },
  });
});

test.each([
  ["under another name of the computer", "old-name"],
  ["with a number that another program has by now", hostname()],
])("a lock that a crash left %s does not keep the browser from starting", async (_, host) => {
  const profile = newProfile();
  // The number is that of this test run: a live process, but not a browser.
  symlinkSync(`${host}-${process.pid}`, join(profile, "SingletonLock"));
  const browser = await startBrowser({ executable: findBrowser(), profile, headless: true });
  await browser.ready;
  await browser.close();
});

test.each([
  ["a program that is no browser", { executable: "/bin/false" }, "ended"],
  ["a path that does not exist", { executable: "/nowhere" }, "ended"],
  ["no display", { executable: findBrowser(), headless: false, env: {} }, "display"],
])("%s is told", async (_, options, reason) => {
  // A missing display rejects `startBrowser` itself, the other cases reject `ready`; chaining the
  // two lets one expectation cover both.
  const started = startBrowser({ profile: newProfile(), headless: true, ...options }).then(({ ready }) => ready);
  await expect(started).rejects.toMatchObject({ name: "BrowserError", reason });
});
