/*
 * Checks that encrypted text comes back with the same key and is refused otherwise, with a key
 * file and, on Windows, with the system's own encryption. With the key file, each call of
 * `OsEncryption` makes a new object, so decryption has to load the stored key instead of a
 * remembered one. The keyring's test changes the bus address of the whole process and has to put
 * it back.
 */
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { OsEncryption } from "./encryption.ts";

const folder = mkdtempSync(join(tmpdir(), "encryption-"));
const keyFile = join(folder, "keys", "key");
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test("a text is read again by the same user, never by another or after a change", () => {
  const text = "Mã truy cập của cô Hạnh 😀";
  // What a full disk left of an earlier attempt.
  mkdirSync(dirname(keyFile));
  // Left in place, the empty file would keep a new key from being written, and then fail the check
  // of the key's length.
  writeFileSync(keyFile, "");
  const bytes = OsEncryption({ keyFile }).encrypt(text);
  expect(Buffer.from(bytes).includes("truy")).toBe(false);
  expect(statSync(keyFile).mode & 0o777).toBe(process.platform === "win32" ? 0o666 : 0o600);
  expect(OsEncryption({ keyFile }).decrypt(bytes)).toBe(text);

  expect(() => OsEncryption({ keyFile: join(folder, "other") }).decrypt(bytes)).toThrow();
  // One place in each part: the nonce is bytes 0 to 11, the tag the last 16, and the encrypted
  // text lies between.
  for (const at of [0, bytes.length >> 1, bytes.length - 1]) {
    const changed = Uint8Array.from(bytes);
    changed[at]! ^= 1;
    expect(() => OsEncryption({ keyFile }).decrypt(changed)).toThrow();
  }
  // 20 bytes less a tag of 16 leave 4, too few for the nonce of 12.
  expect(() => OsEncryption({ keyFile }).decrypt(bytes.subarray(0, 20))).toThrow();
});

test("without a keyring, encryption is not available", () => {
  const address = process.env.DBUS_SESSION_BUS_ADDRESS;
  process.env.DBUS_SESSION_BUS_ADDRESS = "unix:path=/nowhere";
  try {
    const encryption = OsEncryption({ service: "test", account: "key" });
    // Elsewhere the keyring does not depend on this bus, and the call could store a key in the
    // real one.
    if (process.platform === "linux") expect(encryption.available()).toBe(false);
  } finally {
    // Assigning undefined would store the text "undefined".
    if (address === undefined) delete process.env.DBUS_SESSION_BUS_ADDRESS;
    else process.env.DBUS_SESSION_BUS_ADDRESS = address;
  }
});

test.runIf(process.platform === "win32")("Windows itself encrypts, and refuses what was changed", () => {
  const place = { service: "test", account: "key" };
  const text = "Mã truy cập của cô Hạnh 😀";
  expect(OsEncryption(place).available()).toBe(true);
  const bytes = OsEncryption(place).encrypt(text);
  expect(Buffer.from(bytes).includes("truy")).toBe(false);
  expect(OsEncryption(place).decrypt(bytes)).toBe(text);
  bytes[bytes.length - 1]! ^= 1;
  expect(() => OsEncryption(place).decrypt(bytes)).toThrow();
});
