/** Finds a Chromium, Chrome or Edge that this machine has and that may be driven by another program. */
import { execFileSync } from "node:child_process";
import { accessSync, constants, readdirSync, readFileSync, realpathSync, statSync } from "node:fs";
import { homedir, userInfo } from "node:os";
import { delimiter, join } from "node:path";
import { BrowserError } from "./browser-error.ts";

/** An installed browser, and where its administrator's policies are kept. */
interface Candidate {
  path: string;
  policies: string;
}

const POLICY = "RemoteDebuggingAllowed";

function windowsCandidates(env: NodeJS.ProcessEnv): Candidate[] {
  const folders = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA].filter(
    (folder) => folder !== undefined,
  );
  const programs = [
    ["Google\\Chrome\\Application\\chrome.exe", "Google\\Chrome"],
    ["Microsoft\\Edge\\Application\\msedge.exe", "Microsoft\\Edge"],
    ["Chromium\\Application\\chrome.exe", "Chromium"],
  ] as const;
  return programs.flatMap(([program, policies]) =>
    folders.map((folder) => ({ path: join(folder, program), policies })),
  );
}

function macCandidates(): Candidate[] {
  const programs = [
    ["Google Chrome", "com.google.Chrome"],
    ["Microsoft Edge", "com.microsoft.Edge"],
    ["Chromium", "org.chromium.Chromium"],
  ] as const;
  return programs.flatMap(([name, policies]) =>
    ["/Applications", join(homedir(), "Applications")].map((folder) => ({
      path: join(folder, `${name}.app/Contents/MacOS/${name}`),
      policies,
    })),
  );
}

function linuxCandidates(env: NodeJS.ProcessEnv): Candidate[] {
  const folders = (env.PATH ?? "").split(delimiter).filter((folder) => folder !== "");
  const named = (names: string[], policies: string) =>
    names.flatMap((name) => folders.map((folder) => ({ path: join(folder, name), policies })));
  return [
    // The program itself starts a tenth of a second sooner than the script that Debian puts before it.
    { path: "/usr/lib/chromium/chromium", policies: "/etc/chromium/policies/managed" },
    ...named(["google-chrome-stable", "google-chrome"], "/etc/opt/chrome/policies/managed"),
    ...named(["microsoft-edge-stable", "microsoft-edge"], "/etc/opt/edge/policies/managed"),
    ...named(["chromium"], "/etc/chromium/policies/managed"),
    ...named(["chromium-browser"], "/etc/chromium-browser/policies/managed"),
  ];
}

function orElse<T>(value: T, work: () => T): T {
  try {
    return work();
  } catch {
    return value;
  }
}

const ask = (program: string, args: string[]) =>
  execFileSync(program, args, {
    encoding: "utf8",
    stdio: ["ignore", "pipe", "ignore"],
    windowsHide: true,
    timeout: 5000,
  });

/** Questions for each place where an administrator may have forbidden it. They throw where nothing is set. */
function forbiddances({ policies }: Candidate): (() => boolean)[] {
  if (process.platform === "win32") {
    return ["HKLM", "HKCU"].map((root) => {
      const key = `${root}\\SOFTWARE\\Policies\\${policies}`;
      return () => /\b0x0\b/.test(ask("reg", ["query", key, "/v", POLICY]));
    });
  }
  if (process.platform === "darwin") {
    return [policies, `${userInfo().username}/${policies}`].map((place) => {
      const file = `/Library/Managed Preferences/${place}`;
      return () => ask("defaults", ["read", file, POLICY]).trim() === "0";
    });
  }
  return orElse([], () => readdirSync(policies)).map(
    (file) => () => JSON.parse(readFileSync(join(policies, file), "utf8"))[POLICY] === false,
  );
}

const isForbidden = (candidate: Candidate) => forbiddances(candidate).some((isSet) => orElse(false, isSet));

const isProgram = (path: string) =>
  orElse(false, () => {
    accessSync(path, constants.X_OK);
    return true;
  });

/**
 * The Chromium that Ubuntu installs as a snap may not write into hidden folders, where applications keep their data.
 * Ubuntu's own package of it is a script that starts the snap.
 */
const isSnap = (path: string) =>
  path.startsWith("/snap/") ||
  orElse(false, () => statSync(path).size < 10_000 && readFileSync(path, "utf8").includes("/snap/bin/"));

/**
 * The browsers to try, in their order: each as its path, or as the reason why it may not be used. Policies are read only
 * as far as it is asked. `preferred` is a path that the user set, and is taken as it is; `first` leads, if it is among them.
 */
export function* findBrowsers(preferred?: string, env = process.env, first?: string): Generator<string | BrowserError> {
  if (preferred) {
    yield isProgram(preferred) ? preferred : new BrowserError("missing", preferred);
    return;
  }
  const all = { win32: windowsCandidates, darwin: macCandidates }[process.platform as string] ?? linuxCandidates;
  const installed = all(env).filter(({ path }) => isProgram(path) && !isSnap(path));
  // One program may have several names, and fails under each alike.
  const browsers = [...Map.groupBy(installed, ({ path }) => orElse(path, () => realpathSync(path))).values()].map(
    ([name]) => name!,
  );
  if (browsers.length === 0) yield new BrowserError("missing");
  browsers.sort((a, b) => Number(b.path === first) - Number(a.path === first));
  for (const browser of browsers) yield isForbidden(browser) ? new BrowserError("policy") : browser.path;
}

/** The path of the first browser that may be used. */
export function findBrowser(preferred?: string, env = process.env): string {
  let refusal: BrowserError | undefined;
  for (const found of findBrowsers(preferred, env)) {
    if (typeof found === "string") return found;
    refusal = found;
  }
  throw refusal;
}
