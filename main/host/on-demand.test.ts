/*
 * Builds domains with `afterFirstScreen` without calling its `start`, so loading begins with the
 * first command or request for services.
 */
import { expect, test } from "vitest";
import { afterFirstScreen } from "./on-demand.ts";

test("a domain whose own work fails at its start serves all the same", async () => {
  const { commands } = afterFirstScreen({ ask: {} }, async () => ({
    commands: [{ ask: async () => ({ ok: true as const, data: "answer" }) }],
    // Runs during loading, before the waiting command reaches its handler.
    start() {
      throw new Error("database or disk is full");
    },
  }));
  expect(await commands[0]!.ask!({})).toEqual({ ok: true, data: "answer" });
});

test("a domain that could not be loaded holds up neither a sign-out nor the closing of the store", async () => {
  const domain = afterFirstScreen({}, () => Promise.reject(new Error("a file is missing")));
  // This request has to come first: it sets off the failed load that the next two calls then wait
  // for.
  await expect(domain.services()).rejects.toThrow("a file is missing");
  await expect(domain.beforeSignOut()).resolves.toBeUndefined();
  await expect(domain.stop()).resolves.toBeUndefined();
});
