/**
 * How the account reaches this machine: the environment of a start names it, the secrets store keeps it. The environment
 * is cleared at once, so that no program that is started later gets to see the token.
 */
import { reportOnConsole } from "../host/diagnostics.ts";
import type { Account, AccountSecret, SecretsStore } from "../host/secrets.ts";

const VARIABLES: Record<AccountSecret, string> = {
  deviceToken: "LESSORA_ACCESS_TOKEN",
  accountName: "LESSORA_ACCOUNT_NAME",
  accountEmail: "LESSORA_ACCOUNT_EMAIL",
};

/** Takes the account out of the environment. */
export function takeAccount(env: Record<string, string | undefined>): Account {
  const account: Account = {};
  for (const [secret, variable] of Object.entries(VARIABLES) as [AccountSecret, string][]) {
    if (env[variable]) account[secret] = env[variable];
    delete env[variable];
  }
  return account;
}

/** Answers whether it is kept. Where the system cannot keep secrets, the application starts without the account. */
export function storeAccount(secrets: SecretsStore, account: Account) {
  try {
    for (const [secret, value] of Object.entries(account) as [AccountSecret, string][]) secrets.write(secret, value);
    return true;
  } catch (error) {
    reportOnConsole("could not store the account", error);
    return false;
  }
}
