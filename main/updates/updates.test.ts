import { createHash, generateKeyPairSync, randomBytes, sign } from "node:crypto";
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { UpdateState } from "#core/app/update.ts";
import { testFolder } from "#data/testing/store.ts";
import type { InstallRelease } from "./install-release.ts";
import { isNewer } from "./release.ts";
import { UpdateClient } from "./update-client.ts";
import { updateCommands } from "./update-commands.ts";
import { UpdateDriver } from "./update-driver.ts";
import { createUpdateState } from "./update-state.ts";

const maker = generateKeyPairSync("ed25519");
const NAME = "lessora-1.4.0.exe";
/**
 * Much larger than the 1,000,000 bytes after which some tests cut the connection, so a real
 * remainder is left to fetch. Being random, the bytes differ from their own reversal.
 */
const INSTALLER = randomBytes(3_000_000);
/**
 * Has to be built just as the client builds it, or the client finds no installer and reports
 * "current".
 */
const MACHINE = `${process.platform}-${process.arch}`;

/**
 * Stays as it is when a test serves other bytes under this name, which is how size and hash come
 * to disagree with the download.
 */
const installer = { name: NAME, size: INSTALLER.length, sha512: createHash("sha512").update(INSTALLER).digest("hex") };

/**
 * Puts the signature in base64 on the first line and the signed bytes after it. The signature
 * covers exactly these bytes, so they are serialized once and used for both.
 */
function signed(release: object, key = maker.privateKey) {
  const description = Buffer.from(JSON.stringify(release));
  // The algorithm is null because Ed25519 brings its own hash.
  return Buffer.concat([Buffer.from(`${sign(null, description, key).toString("base64")}\n`), description]);
}

const release = (version: string, files: object = { [MACHINE]: installer }) => signed({ version, files });

/** A feed on this machine with release 1.4.0. A test changes what it serves and how. */
async function testFeed() {
  const feed = {
    url: "",
    files: { "latest.txt": release("1.4.0"), [NAME]: INSTALLER } as Record<string, Buffer>,
    ranges: true,
    /** After so many bytes of an installer the connection breaks, is silent, or brings a byte now and then. */
    stopsAt: undefined as number | undefined,
    stop: "break" as "break" | "silence" | "trickle",
    requests: [] as string[],
  };
  const server = createServer((request, response) => {
    const name = request.url!.slice("/desktop/".length);
    // Knows only the open form, such as "bytes=1000000-", which `requests` then records as the
    // name followed by " from 1000000".
    const range = /^bytes=(\d+)-$/.exec(request.headers.range ?? "");
    feed.requests.push(range ? `${name} from ${range[1]}` : name);
    // With `ranges` off the request is still recorded with its start, but the answer begins at
    // byte 0 with status 200.
    const start = feed.ranges && range ? Number(range[1]) : 0;
    const content = feed.files[name]?.subarray(start);
    if (!content) return void response.writeHead(404).end();
    // Promises the whole remainder even when the connection will stop early, so the client can
    // tell a broken answer from a finished one.
    response.writeHead(start > 0 ? 206 : 200, { "content-length": content.length });
    if (name === "latest.txt" || feed.stopsAt === undefined) return void response.end(content);
    let sent = feed.stopsAt;
    // Runs for each kind of stop but writes only for "trickle": one byte every 50 ms, first the
    // byte at index `stopsAt`, then the one after it.
    const trickle = setInterval(() => {
      if (feed.stop === "trickle") response.write(content.subarray(sent, ++sent));
    }, 50);
    response.on("close", () => clearInterval(trickle));
    response.write(content.subarray(0, sent), () => {
      // What has just been sent is to arrive first.
      if (feed.stop === "break") setTimeout(() => response.destroy(), 100);
    });
  });
  // Port 0 lets the system pick a free one, so the address can be filled in only after the server
  // listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => {
    // A silent or trickling answer would otherwise stay open and keep the server from closing.
    server.closeAllConnections();
    server.close();
  });
  // The slash at the end matters: without it, resolving a file name against the address would
  // replace "desktop".
  feed.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/desktop/`;
  return feed;
}

/** Version 1.3.0 as the interface sees it. */
function installedApp({
  feedUrl,
  folder = testFolder(),
  install = async () => {},
  silenceMs,
}: {
  feedUrl: string;
  folder?: string;
  silenceMs?: number;
  install?: InstallRelease;
}) {
  const seen: UpdateState[] = [];
  const state = createUpdateState({
    appVersion: "1.3.0",
    enabled: true,
    // Throws after recording, so the tests that use this app also prove that a listener's failure
    // does not stop an update.
    onChange: () => {
      seen.push(state.snapshot());
      throw new Error("the window is closed");
    },
  });
  const publicKey = maker.publicKey.export({ format: "der", type: "spki" }).toString("base64");
  const attemptFile = join(folder, "attempt");
  const restart = vi.fn();
  const needs = { appVersion: "1.3.0", publicKey, folder, attemptFile, install, restart, silenceMs };
  // `unfinished` is read while the app is built. If an attempt file lies in the folder, `seen`
  // holds the "install" failure before any command is sent.
  const updater = UpdateDriver({
    feedUrl,
    ui: state.ui,
    load: async (feed) => UpdateClient({ ...feed, ...needs }),
    unfinished: existsSync(attemptFile),
  });
  const commands = updateCommands({ state, updater });
  return {
    folder,
    seen,
    commands,
    restart,
    quit: updater.installOnQuit,
    /** The state in which the command ends. */
    async after(command: keyof typeof commands) {
      // Emptied before the command, or the poll below could take the end of the previous command
      // for the end of this one.
      seen.length = 0;
      expect(await commands[command]({})).toEqual({ ok: true, data: {} });
      // "checking" and "downloading" do not match, so the poll goes on until the step has ended.
      await expect
        .poll(() => seen.at(-1)?.status, { timeout: 20_000 })
        .toMatch(/^(current|available|downloaded|error)$/);
      const { status, version, failure } = state.snapshot();
      // A failure is given as the step's name alone. Otherwise status and version are joined:
      // "available 1.4.0", or just "current", where the null version leaves a space that is
      // trimmed.
      return failure ?? [status, version].join(" ").trim();
    },
  };
}

test("a new release is found, downloaded and handed over as it was signed", async () => {
  const feed = await testFeed();
  const handedOver: unknown[] = [];
  const app = installedApp({
    feedUrl: feed.url,
    // Reads the file during the call, because the folder is emptied once the installing has
    // succeeded.
    install: async (file, version) => void handedOver.push([version, INSTALLER.equals(readFileSync(file))]),
  });
  // The check clears the folder of everything but the offered installer, so this file must be gone
  // afterwards.
  writeFileSync(join(app.folder, "lessora-1.3.0.exe"), "installed long ago");
  expect(await app.after("checkForUpdate")).toBe("available 1.4.0");
  expect(await app.after("downloadUpdate")).toBe("downloaded 1.4.0");
  expect(readdirSync(app.folder)).toEqual([NAME]);
  const percents = app.seen.map(({ percent }) => percent!);
  expect(percents).toEqual(percents.toSorted((a, b) => a - b));
  // At most 102 states: one at 0 when the download begins, one for each percent from 1 to 100, and
  // the final "downloaded".
  expect(percents.length).toBeLessThanOrEqual(102);

  // Only verifies the installer and asks for the restart. The installing itself happens in `quit`.
  await app.commands.installUpdate({});
  await expect.poll(() => app.restart.mock.calls.length, { timeout: 20_000 }).toBe(1);
  await app.quit();
  expect(handedOver).toEqual([["1.4.0", true]]);
  expect(readdirSync(app.folder)).toEqual([]);
});

// `tampered` is declared further down. That works because the function reads it only when the test
// runs, after the whole module has been evaluated.
test.each([
  ["finishes it when it quits", () => {}, ["1.4.0"]],
  ["gives up an installer that was changed", (folder: string) => writeFileSync(join(folder, NAME), "x"), []],
  ["gives up a description that was changed", (folder: string) => writeFileSync(join(folder, "attempt"), tampered), []],
])("after an installation that failed, the next run says so and %s", async (_, meanwhile, versions) => {
  const feed = await testFeed();
  const failing = installedApp({ feedUrl: feed.url, install: () => Promise.reject(new Error("the disk is full")) });
  await failing.after("checkForUpdate");
  await failing.after("downloadUpdate");
  // The client writes the attempt file before it calls `install`, so the rejection leaves both
  // that file and the installer for the next run.
  await failing.quit();
  const { folder } = failing;
  meanwhile(folder);

  const installed: string[] = [];
  // No check is sent in this run: the release has to come from the attempt file alone.
  const next = installedApp({ feedUrl: feed.url, folder, install: async (_, version) => void installed.push(version) });
  expect(next.seen).toMatchObject([{ status: "error", failure: "install" }]);
  await next.quit();
  expect(installed).toEqual(versions);
  expect(next.restart).not.toHaveBeenCalled();
  // A third start has nothing to report: success empties the folder, and an installer or
  // description that fails verification takes the attempt file with it.
  expect(installedApp({ feedUrl: feed.url, folder }).seen).toEqual([]);
});

const other = generateKeyPairSync("ed25519").privateKey;
const tampered = release("1.4.0");
// Turns 1.4.0 into 1.5.0 after the signing. The search cannot hit the signature, as base64 has no
// dots, and the version precedes the file name.
tampered[tampered.indexOf("1.4.0") + 2] = "5".charCodeAt(0);

// The last column is what `after` returns: "current" where nothing newer is offered, which is no
// error, and "check" where the description is missing or refused. The one without end exceeds the
// client's limit of 100,000 bytes.
test.each<[string, Buffer | undefined, string]>([
  ["the same version", release("1.3.0"), "current"],
  ["a version before it", release("1.3.0-beta.2"), "current"],
  ["nothing for this machine", release("1.4.0", {}), "current"],
  ["a newer version by number", release("1.10.0-rc.1"), "available 1.10.0-rc.1"],
  ["a version that is none", release("v1.4.0"), "check"],
  ["a description that was changed", tampered, "check"],
  ["another signature", signed({ version: "1.4.0", files: { [MACHINE]: installer } }, other), "check"],
  ["no signature", Buffer.from(JSON.stringify({ version: "1.4.0", files: {} })), "check"],
  ["a name that leads elsewhere", release("1.4.0", { [MACHINE]: { ...installer, name: "../x.exe" } }), "check"],
  ["a description without end", Buffer.concat([release("1.4.0"), Buffer.alloc(200_000, " ")]), "check"],
  ["no description", undefined, "check"],
])("a feed with %s", async (_, latest, outcome) => {
  const feed = await testFeed();
  if (latest) feed.files["latest.txt"] = latest;
  else delete feed.files["latest.txt"];
  expect(await installedApp({ feedUrl: feed.url }).after("checkForUpdate")).toBe(outcome);
});

// A release outranks its own betas, and beta numbers compare as numbers: as text, "10" would come
// before "2".
test.each([
  ["1.4.0", "1.4.0-beta.2", true],
  ["1.4.0-beta.10", "1.4.0-beta.2", true],
  ["1.4.0-beta.2", "1.4.0-beta.2", false],
])("%s is newer than %s: %s", (version, installed, newer) => expect(isNewer(version, installed)).toBe(newer));

test("a feed on another machine is asked only over a secure connection", async () => {
  expect(await installedApp({ feedUrl: "http://192.0.2.1/desktop/" }).after("checkForUpdate")).toBe("check");
  const feed = await testFeed();
  const local = feed.url.replace("127.0.0.1", "localhost");
  expect(await installedApp({ feedUrl: local }).after("checkForUpdate")).toBe("available 1.4.0");
});

// The reversed installer has the signed size, so only the hash gives it away. The other is a
// single byte too long.
test.each([
  ["changed", Buffer.from(INSTALLER.toReversed())],
  ["too long", Buffer.concat([INSTALLER, Buffer.alloc(1)])],
])("an installer that is %s is refused and brought anew", async (_, content) => {
  const feed = await testFeed();
  const app = installedApp({ feedUrl: feed.url });
  await app.after("checkForUpdate");
  feed.files[NAME] = content;
  expect(await app.after("downloadUpdate")).toBe("download");
  feed.files[NAME] = INSTALLER;
  // Needs no new check, as the offer is kept. The refused file must be gone, though: at full
  // length it would count as downloaded and fail verification again.
  expect(await app.after("downloadUpdate")).toBe("downloaded 1.4.0");
});

test.each([
  { stop: "break", ranges: true },
  { stop: "silence", ranges: false },
  { stop: "trickle", ranges: true },
] as const)("a download that ended in $stop goes on after a restart", async ({ stop, ranges }) => {
  const feed = Object.assign(await testFeed(), { stop, ranges, stopsAt: 1_000_000 as number | undefined });
  const app = installedApp({ feedUrl: feed.url, silenceMs: 1000 });
  await app.after("checkForUpdate");
  expect(await app.after("downloadUpdate")).toBe("download");

  feed.stopsAt = undefined;
  const restarted = installedApp({ feedUrl: feed.url, folder: app.folder });
  // The offer does not survive a restart, so it is checked for again. That check spares the
  // partial file, which bears the offered name.
  await restarted.after("checkForUpdate");
  expect(await restarted.after("downloadUpdate")).toBe("downloaded 1.4.0");
  // The last request must start past byte 0. In the case without ranges the server sends
  // everything again, and the finished file still has to match the hash.
  expect(feed.requests.at(-1)).toMatch(/ from [1-9]\d*$/);
});

test("an installer that was changed on the disk does not run", async () => {
  const feed = await testFeed();
  const started: string[] = [];
  const app = installedApp({ feedUrl: feed.url, install: async (file) => void started.push(file) });
  await app.after("checkForUpdate");
  await app.after("downloadUpdate");
  // Same size, other content, and changed after the download was verified: only the second
  // hashing, just before the installing, can notice.
  writeFileSync(join(app.folder, NAME), INSTALLER.toReversed());
  expect(await app.after("installUpdate")).toBe("install");
  await app.quit();
  expect([...started, ...app.restart.mock.calls]).toEqual([]);
});

// Writing to this device fails with ENOSPC. The link bears the installer's name, so the download
// writes into it, and the cleanup removes the link.
test.skipIf(!existsSync("/dev/full"))("a download that fills the disk gives the room back", async () => {
  const feed = await testFeed();
  const app = installedApp({ feedUrl: feed.url });
  await app.after("checkForUpdate");
  symlinkSync("/dev/full", join(app.folder, NAME));
  expect(await app.after("downloadUpdate")).toBe("download");
  expect(readdirSync(app.folder)).toEqual([]);
});

test("what is asked out of turn changes nothing, and an offer outlives a check that fails", async () => {
  const feed = Object.assign(await testFeed(), { stop: "silence" as const, stopsAt: 1000 as number | undefined });
  const started: string[] = [];
  const app = installedApp({
    feedUrl: feed.url,
    silenceMs: 1000,
    install: async (file) => void started.push(file),
  });
  // Unlike `after`, does not wait for the step to end: it gives the last state seen once the
  // command has answered.
  const status = async (command: keyof typeof app.commands) => {
    expect(await app.commands[command]({})).toEqual({ ok: true, data: {} });
    return app.seen.at(-1)?.status;
  };
  expect(await status("downloadUpdate")).toBeUndefined();
  expect(await status("installUpdate")).toBeUndefined();
  // Deliberately not awaited, so that the next check arrives while this one runs and is dropped.
  const checked = app.after("checkForUpdate");
  expect(await status("checkForUpdate")).toBe("checking");
  expect(await checked).toBe("available 1.4.0");
  const failed = app.after("downloadUpdate");
  expect(await status("checkForUpdate")).toBe("downloading");
  expect(await failed).toBe("download");
  // One request for each step that ran: the dropped commands sent none.
  expect(feed.requests).toEqual(["latest.txt", NAME]);

  const latest = feed.files["latest.txt"]!;
  delete feed.files["latest.txt"];
  feed.stopsAt = undefined;
  expect(await app.after("checkForUpdate")).toBe("check");
  // The failed check left the earlier offer in place, in the driver as well as in the client.
  expect(await app.after("downloadUpdate")).toBe("downloaded 1.4.0");
  feed.files["latest.txt"] = latest;
  expect(await app.after("checkForUpdate")).toBe("available 1.4.0");
  // A new check withdraws the permission to install, although the complete installer is still on
  // the disk. Another download restores it.
  expect(await status("installUpdate")).toBe("available");
  await app.quit();
  expect(await app.after("downloadUpdate")).toBe("downloaded 1.4.0");
  expect([...started, ...app.restart.mock.calls]).toEqual([]);
});

test("a run from the sources shows its version and takes no steps", async () => {
  const state = createUpdateState({ appVersion: "0.1.0", enabled: false, onChange: () => {} });
  const commands = updateCommands({ state });
  const idle = { appVersion: "0.1.0", enabled: false, status: "idle", version: null, percent: null, failure: null };
  expect(await commands.checkForUpdate({})).toEqual({ ok: false, code: "UPDATE_UNAVAILABLE" });
  expect(await commands.getUpdateState({})).toEqual({ ok: true, data: idle });
});

test.each([
  [Number.NaN, 0],
  [-1, 0],
  [150, 100],
])("a progress of %d percent is shown as %d", (told, shown) => {
  // NaN needs its own case, since clamping with min and max would pass it on. The version in the
  // result comes from `downloading`; `progress` leaves it alone.
  const { ui, snapshot } = createUpdateState({ appVersion: "0.1.0", enabled: true, onChange: () => {} });
  ui.downloading("1.4.0");
  ui.progress(told);
  expect(snapshot()).toMatchObject({ status: "downloading", version: "1.4.0", percent: shown });
});
