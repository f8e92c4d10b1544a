/*
 * Runs the store against real files in a test folder, with the encryption handed in so that each
 * failure can be staged. The tests write through the store and then look at the folder itself,
 * because stray files, modes and a folder never made do not show through `read`.
 */
import { existsSync, mkdirSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { testEncryption } from "../testing/inputs.ts";
import { ensureMachineId, readSecret, SecretsStore, secretsGuard } from "./secrets.ts";

test("a secret is kept encrypted, for this user alone, and is gone when removed", () => {
  const folder = join(testFolder(), "secrets");
  const secrets = SecretsStore(folder, testEncryption);
  // Nothing has made the folder yet: `force` in the store's `remove` lets this pass.
  secrets.remove("deviceToken");
  expect(secrets.read("deviceToken")).toBeNull();
  secrets.write("deviceToken", "mã một");
  secrets.write("deviceToken", "mã hai");
  expect(secrets.read("deviceToken")).toBe("mã hai");
  expect(readdirSync(folder)).toEqual(["deviceToken.bin"]);
  // The mask drops the file-type bits that `mode` also carries.
  const modes = [folder, join(folder, "deviceToken.bin")].map((path) => statSync(path).mode & 0o777);
  // On Windows the user's own folder keeps others out.
  if (process.platform !== "win32") expect(modes).toEqual([0o700, 0o600]);
  secrets.remove("deviceToken");
  expect(secrets.read("deviceToken")).toBeNull();
});

test("where the system cannot encrypt, nothing is written", () => {
  const folder = join(testFolder(), "secrets");
  const secrets = SecretsStore(folder, { ...testEncryption, available: () => false });
  expect(() => secretsGuard(() => secrets.write("deviceToken", "mã"))).toThrow("ENCRYPTION_UNAVAILABLE");
  expect(existsSync(folder)).toBe(false);
});

test("a write that fails leaves no temporary file", () => {
  const folder = testFolder();
  // A folder that is not empty stands at the target path, so the rename fails after the temporary
  // file was written.
  mkdirSync(join(folder, "deviceToken.bin", "in the way"), { recursive: true });
  expect(() => SecretsStore(folder, testEncryption).write("deviceToken", "mã")).toThrow();
  expect(readdirSync(folder)).toEqual(["deviceToken.bin"]);
});

test("the machine keeps its id until the secret can no longer be read", () => {
  const folder = testFolder();
  const secrets = SecretsStore(folder, testEncryption);
  const id = ensureMachineId(secrets);
  expect(id).toMatch(/^[0-9a-f]{32}$/);
  expect(ensureMachineId(secrets)).toBe(id);

  // `expect.fail` throws, and `readSecret` turns that into null, so the next `ensureMachineId`
  // makes a new id.
  const refusing = { ...testEncryption, decrypt: () => expect.fail("of another machine") };
  const elsewhere = SecretsStore(folder, refusing);
  expect(readSecret(elsewhere, "machineId")).toBeNull();
  expect(ensureMachineId(elsewhere)).not.toBe(id);
});
