/**
 * `npm run package`: makes the builds in `dist/release`, which is then the update feed's folder.
 *
 *     npm run package -- --key ~/key.pem                      all builds, and their signed description
 *     npm run package -- linux --feed https://example.org/    one build, which asks another feed
 *
 * `--backend`, `--feed` and `--version` stand in for what `main/host/build-settings.ts` says.
 */
import { createPrivateKey } from "node:crypto";
import { readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { UPDATE_VERSION_PATTERN } from "#core/app/update.ts";
import * as source from "#main/host/build-settings.ts";
import { buildPages } from "../prepare.ts";
import { ensureInstallerCompiler } from "./installer.ts";
import { publicKeyOf, writeRelease } from "./release.ts";
import { TARGETS, type TargetName } from "./targets.ts";
import { root } from "./tools.ts";

function giveUp(sentence: string): never {
  console.error(`\n${sentence}`);
  process.exit(1);
}

function readKey(path: string) {
  // npm has moved to the project's folder; the path was meant from where it was typed.
  const key = createPrivateKey(readFileSync(resolve(process.env.INIT_CWD ?? "", path)));
  if (key.asymmetricKeyType !== "ed25519") giveUp("Releases are signed with an Ed25519 key.");
  if (source.updatePublicKey && source.updatePublicKey !== publicKeyOf(key)) {
    giveUp("This is not the key of `updatePublicKey`: no installed Lessora would accept the release.");
  }
  return key;
}

function address(text: string) {
  if (!/^https?:$/.test(URL.parse(text)?.protocol ?? "")) giveUp(`${text} is not the address of a web server.`);
  return text.replace(/\/+$/, "");
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    key: { type: "string" },
    backend: { type: "string", default: source.backendAddress },
    feed: { type: "string", default: source.updateFeedAddress },
    version: { type: "string", default: source.appVersion },
  },
});

const all = Object.keys(TARGETS) as TargetName[];
const targets = all.filter((name) => positionals.length === 0 || positionals.includes(name));
if (targets.length < positionals.length) giveUp(`There are these builds: ${all.join(", ")}.`);
if (process.platform !== "linux") giveUp("The builds are made on Linux, those for the other systems too.");
if (!UPDATE_VERSION_PATTERN.test(values.version)) giveUp(`${values.version} is no version, such as 1.4.0.`);

const key = values.key === undefined ? undefined : readKey(values.key);
const settings = {
  appVersion: values.version,
  backendAddress: address(values.backend),
  updateFeedAddress: `${address(values.feed)}/`,
  updatePublicKey: key ? publicKeyOf(key) : source.updatePublicKey,
};

const obstacle = (targets.includes("windows") ? ensureInstallerCompiler() : undefined) ?? buildPages();
if (obstacle) giveUp(obstacle);

const folder = join(root, "dist/release");
rmSync(folder, { recursive: true, force: true });
console.log(`Building for ${targets.join(", ")}. This takes a few minutes.`);
for (const { name, size } of await writeRelease({ folder, targets, settings, key })) {
  console.log(`${(size / 1e6).toFixed(1).padStart(6)} MB  ${join(folder, name)}`);
}
if (!key) console.log("No --key was given, so there is no update feed for these builds.");
if (!settings.updatePublicKey) console.log("They know no public key either, and will never accept an update.");
