/**
 * Strings that only this user of this machine can read again: encrypted with a random key that the keyring of the
 * operating system keeps (Keychain, Secret Service), or by Windows itself. Without a keyring there is no encryption; a
 * key that lies beside what it protects would only look like one.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname } from "node:path";
import { DataProtection } from "./data-protection.ts";

export type KeyPlace =
  /** How the key is named in the system's keyring. */
  | { service: string; account: string }
  /** For a development run: a file that only its owner may read. */
  | { keyFile: string };

const CIPHER = "aes-256-gcm";
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

function keyFromFile(path: string): Uint8Array {
  // A full disk leaves an empty file, and that would be the end of all encryption here.
  if (statSync(path, { throwIfNoEntry: false })?.size === 0) rmSync(path);
  try {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    writeFileSync(path, randomBytes(KEY_BYTES), { flag: "wx", mode: 0o600 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
  }
  return readFileSync(path);
}

function keyFromKeyring(service: string, account: string): Uint8Array | null {
  // Loaded when needed: it is a native module, and a machine that it does not know has no encryption but still works.
  const { Entry } = createRequire(import.meta.url)("@napi-rs/keyring") as typeof import("@napi-rs/keyring");
  // The other store of Linux forgets everything when the machine is switched off.
  const entry = new Entry(service, account, { linux: { store: "secret-service" } });
  const found = entry.getSecret();
  if (found) return Uint8Array.from(found);
  entry.setSecret(randomBytes(KEY_BYTES));
  // What counts is what the keyring gives back, not what it was told.
  const kept = entry.getSecret();
  return kept && Uint8Array.from(kept);
}

/** The key is made when it is first needed. */
function KeyEncryption(place: KeyPlace) {
  let key: Uint8Array | undefined;
  let refused = false;

  function loadKey(): Uint8Array {
    refused = true;
    const found = "keyFile" in place ? keyFromFile(place.keyFile) : keyFromKeyring(place.service, place.account);
    if (found?.length !== KEY_BYTES) throw new Error("The key in the keyring is not ours.");
    refused = false;
    return found;
  }

  return {
    /** Can strings be encrypted here? The system may ask the user to unlock the keyring first. */
    available(): boolean {
      try {
        key ??= loadKey();
        return true;
      } catch {
        return false;
      }
    },
    encrypt(text: string): Uint8Array {
      key ??= loadKey();
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key, nonce);
      return Buffer.concat([nonce, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()]);
    },
    /** Throws for bytes that were changed, or that another user or machine encrypted. */
    decrypt(bytes: Uint8Array): string {
      // Reading happens often and unasked; only `available` and `encrypt` may show the keyring's prompt once more.
      if (refused) throw new Error("The system's keyring was not available.");
      key ??= loadKey();
      const end = bytes.length - TAG_BYTES;
      if (end < NONCE_BYTES) throw new Error("This was not encrypted here.");
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES });
      decipher.setAuthTag(bytes.subarray(end));
      return Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES, end)), decipher.final()]).toString("utf8");
    },
  };
}

/** Encrypts for this user of this computer. */
export const OsEncryption = (place: KeyPlace) =>
  process.platform === "win32" && "service" in place ? DataProtection() : KeyEncryption(place);
export type OsEncryption = ReturnType<typeof OsEncryption>;
