/*
 * Sends a sample environment through `takeAccount` and `storeAccount`, then checks what is left in
 * the environment and what the secrets hold.
 */
import { expect, test } from "vitest";
import { testCore } from "../testing/core.ts";
import { storeAccount, takeAccount } from "./account.ts";

test("the account goes from the environment into the secrets, and no later program sees it", () => {
  const env = {
    LESSORA_ACCESS_TOKEN: "mã",
    LESSORA_ACCOUNT_NAME: "Cô Lan",
    LESSORA_ACCOUNT_EMAIL: "",
    HOME: "/home/lan",
  };
  const { secrets } = testCore();
  // The empty variable is deleted but not taken over, so this older address must survive.
  secrets.write("accountEmail", "lan@truong.vn");
  storeAccount(secrets, takeAccount(env));
  expect(env).toEqual({ HOME: "/home/lan" });
  expect((["deviceToken", "accountName", "accountEmail"] as const).map(secrets.read)).toEqual([
    "mã",
    "Cô Lan",
    "lan@truong.vn",
  ]);
});
