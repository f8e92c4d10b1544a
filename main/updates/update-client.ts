/**
 * Finds the newest release on the update feed, brings its installer to this machine and hands it over when the
 * application quits. Nothing counts that the maker did not sign: the signed description names the installer's size and
 * hash, and both have to hold after the download and once more before it runs.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, open, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { feedBytes } from "./feed-bytes.ts";
import type { InstallRelease } from "./install-release.ts";
import { type Installer, isNewer, RELEASE_FILE, readRelease } from "./release.ts";

export interface FeedListener {
  /** The folder of the feed; ends in a slash. */
  feedUrl: string;
  onProgress: (percent: number) => void;
  /** A step failed after its operation had ended. */
  onError: () => void;
}

interface ClientNeeds extends FeedListener {
  appVersion: string;
  publicKey: string;
  /** Holds the installer, from its first byte on: a download that broke off goes on where it ended. */
  folder: string;
  /** Holds the signed description while its release is being installed: a run that finds it knows how that ended. */
  attemptFile: string;
  install: InstallRelease;
  /** Quits the application and starts it again. */
  restart: () => void;
  silenceMs?: number;
}

type Offer = Installer & { version: string; description: Buffer };

const DESCRIPTION_MAX = 100_000;

/** The disk, or the teacher's share of it, is full. */
const isDiskFull = (error: unknown) => ["ENOSPC", "EDQUOT"].includes((error as NodeJS.ErrnoException).code ?? "");

async function hashOf(path: string) {
  const hash = createHash("sha512");
  for await (const bytes of createReadStream(path)) hash.update(bytes);
  return hash.digest("hex");
}

export function UpdateClient(needs: ClientNeeds) {
  const { feedUrl, onProgress, onError, appVersion, publicKey, folder, attemptFile, silenceMs = 30_000 } = needs;
  let offered: Offer | undefined;

  function offerIn(description: Buffer): Offer | undefined {
    const { version, files } = readRelease(description, publicKey);
    const installer = files[`${process.platform}-${process.arch}`];
    return installer && isNewer(version, appVersion) ? { ...installer, version, description } : undefined;
  }

  const pathOf = ({ name }: Installer) => join(folder, name);

  /** Removes the installer when it is not what was signed: a next download then starts anew. */
  async function verify(installer: Installer) {
    if ((await hashOf(pathOf(installer))) === installer.sha512) return;
    await rm(pathOf(installer));
    throw new Error("the installer is not the one that was signed");
  }

  async function removeAllBut(name?: string) {
    const names = await readdir(folder).catch(() => []);
    for (const other of names) if (other !== name) await rm(join(folder, other), { recursive: true }).catch(() => {});
  }

  /** What this run has downloaded, or else what the last one could not install. */
  async function downloadedOffer() {
    try {
      offered ??= offerIn(await readFile(attemptFile));
      if (!offered) throw new Error("no release was found");
      await verify(offered);
      return offered;
    } catch (error) {
      // There is nothing left that a later run could finish.
      await rm(attemptFile, { force: true });
      throw error;
    }
  }

  async function receive(installer: Installer) {
    const { name, size } = installer;
    const file = await open(pathOf(installer), "a");
    try {
      let { size: length } = await file.stat();
      if (length >= size) return;
      let percent = 0;
      for await (const bytes of feedBytes(new URL(name, feedUrl), { from: length, most: size, silenceMs })) {
        await file.appendFile(bytes);
        length += bytes.length;
        const reached = Math.floor((100 * length) / size);
        if (reached > percent) onProgress(reached);
        percent = reached;
      }
      if (length < size) throw new Error("the download broke off");
    } finally {
      await file.close();
    }
  }

  return {
    /** The version of a newer release for this machine, if there is one. */
    async check() {
      const chunks: Uint8Array[] = [];
      const address = new URL(RELEASE_FILE, feedUrl);
      for await (const bytes of feedBytes(address, { most: DESCRIPTION_MAX, silenceMs })) chunks.push(bytes);
      offered = offerIn(Buffer.concat(chunks));
      await removeAllBut(offered?.name);
      return offered?.version;
    },
    /** Of the release that the last successful check found. */
    async download() {
      if (!offered) throw new Error("no release was found");
      const installer = offered;
      await mkdir(folder, { recursive: true });
      try {
        await receive(installer);
      } catch (error) {
        // The teacher's own work needs the room more.
        if (isDiskFull(error)) await rm(pathOf(installer));
        throw error;
      }
      await verify(installer);
    },
    /** The quitting installs the release, and what starts next is the new version. */
    async install() {
      await downloadedOffer();
      needs.restart();
    },
    async installOnQuit() {
      const offer = await downloadedOffer();
      await writeFile(attemptFile, offer.description, { flush: true });
      await needs.install(pathOf(offer), offer.version).then(() => removeAllBut(), onError);
    },
  };
}
export type UpdateClient = ReturnType<typeof UpdateClient>;
