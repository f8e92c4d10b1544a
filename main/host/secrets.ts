/**
 * The small secrets of this machine: one file each, encrypted with the protection that the operating system gives its
 * user. Where it gives none, nothing is written.
 */
import { randomBytes } from "node:crypto";
import { chmodSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { CodedError } from "#core/base/coded-error.ts";
import { removeTreeQuietly, renameWithRetry, tempPathFor, writeFileSynced } from "#data/base/disk.ts";

/** The encryption of the operating system, by a key that only this user on this machine has. */
export interface OsEncryption {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  /** Throws for bytes that another user or machine encrypted. */
  decrypt(bytes: Uint8Array): string;
}

/** Those of the account, which a sign-out removes. The token opens the backend service. */
export const ACCOUNT_SECRETS = ["deviceToken", "accountName", "accountEmail"] as const;
export type AccountSecret = (typeof ACCOUNT_SECRETS)[number];
export type Account = Partial<Record<AccountSecret, string>>;
type SecretName = AccountSecret | "machineId";

class EncryptionUnavailableError extends Error {
  override name = "EncryptionUnavailableError";

  constructor() {
    super("the operating system cannot encrypt secrets on this machine");
  }
}

export function SecretsStore(folder: string, encryption: OsEncryption) {
  const fileOf = (name: SecretName) => join(folder, `${name}.bin`);
  return {
    /** Null when there is none. */
    read(name: SecretName) {
      let bytes: Uint8Array;
      try {
        bytes = readFileSync(fileOf(name));
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
        throw error;
      }
      return encryption.decrypt(bytes);
    },
    write(name: SecretName, value: string) {
      if (!encryption.available()) throw new EncryptionUnavailableError();
      const bytes = encryption.encrypt(value);
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const temporary = tempPathFor(fileOf(name));
      try {
        writeFileSynced(temporary, bytes);
        chmodSync(temporary, 0o600);
        renameWithRetry(temporary, fileOf(name));
      } catch (error) {
        removeTreeQuietly(temporary);
        throw error;
      }
    },
    remove: (name: SecretName) => rmSync(fileOf(name), { force: true }),
  };
}
export type SecretsStore = ReturnType<typeof SecretsStore>;

/**
 * The store with another account laid over its own, in memory and until a sign-out. So the borrowed one replaces nothing,
 * and no later start can send it anywhere.
 */
export function withBorrowedAccount(secrets: SecretsStore, account: Account): SecretsStore {
  const borrowed = new Map<SecretName, string | null>(ACCOUNT_SECRETS.map((name) => [name, account[name] ?? null]));
  return {
    ...secrets,
    read: (name) => (borrowed.has(name) ? (borrowed.get(name) ?? null) : secrets.read(name)),
    remove(name) {
      borrowed.delete(name);
      secrets.remove(name);
    },
  };
}

/** The secret if there is one that can be read: for callers that do without it otherwise. */
export function readSecret(secrets: SecretsStore, name: SecretName) {
  try {
    return secrets.read(name);
  } catch {
    return null; // Copied from another machine, or damaged: as good as none.
  }
}

/** Names this installation in reports; made when first needed. */
export function ensureMachineId(secrets: SecretsStore) {
  const known = readSecret(secrets, "machineId");
  if (known !== null) return known;
  const made = randomBytes(16).toString("hex");
  secrets.write("machineId", made);
  return made;
}

/** Lets a command refuse with a code that the interface can word when a secret cannot be kept here. */
export function secretsGuard<Result>(work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    throw error instanceof EncryptionUnavailableError ? new CodedError("ENCRYPTION_UNAVAILABLE") : error;
  }
}
