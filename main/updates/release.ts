/**
 * The update feed is a folder on a web server, with the installers of the releases and one text file, "latest.txt", that
 * describes the newest release. Its first line is a signature, the rest a JSON record:
 *
 *     2RNHH4sT4n7cb9iw2URVLWP6puPB…==
 *     {"version": "1.4.0", "files": {
 *       "win32-x64": {"name": "lessora-1.4.0-windows-x64.exe", "size": 41234567, "sha512": "afc7d4ca…"},
 *       "darwin-arm64": …}}
 *
 * `files` has an installer for each platform and processor, as Node names them; a machine that it does not name is
 * offered nothing. `size` counts bytes, `sha512` is in hexadecimal digits. The signature is Ed25519, in Base64, over
 * every byte after the first line:
 *
 *     openssl genpkey -algorithm ed25519 -out key.pem        once; the key never leaves the maker
 *     openssl pkey -in key.pem -pubout                       its middle line is `updatePublicKey` of the build settings
 *     npm run package -- --key key.pem                       makes the whole folder
 *
 * Installers are put on the server before "latest.txt", and a name is never used again for other content: a download
 * that broke off goes on by the name. The server answers without redirects.
 */
import { createPublicKey, verify } from "node:crypto";
import { z } from "zod";

export const RELEASE_FILE = "latest.txt";

const Installer = z.object({
  /** Also the name under which it is stored: no path. */
  name: z.string().regex(/^[0-9A-Za-z][0-9A-Za-z._-]{0,99}$/),
  size: z.int().positive(),
  sha512: z.string().regex(/^[0-9a-f]{128}$/),
});
export type Installer = z.infer<typeof Installer>;

/** Fields that later releases add are passed over. */
const Release = z.object({ version: z.string(), files: z.record(z.string(), Installer) });

/** Throws unless the owner of the key signed every byte of the description. */
export function readRelease(latest: Buffer, publicKey: string) {
  const lineEnd = latest.indexOf("\n");
  const signature = Buffer.from(latest.toString("latin1", 0, lineEnd), "base64");
  const description = latest.subarray(lineEnd + 1);
  const key = createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" });
  if (!verify(null, description, key, signature)) throw new Error("the release is not signed by its maker");
  return Release.parse(JSON.parse(description.toString()));
}

const { compare } = new Intl.Collator("en", { numeric: true });

/** A version with an addition, such as 1.4.0-beta.2, comes before the one without. */
export function isNewer(version: string, installed: string) {
  const [number = "", addition] = version.split("-");
  const [installedNumber = "", installedAddition] = installed.split("-");
  const order = compare(number, installedNumber);
  if (order !== 0 || installedAddition === undefined) return order > 0;
  return addition === undefined || compare(addition, installedAddition) > 0;
}
