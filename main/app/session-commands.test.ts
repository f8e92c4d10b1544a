import { expect, test } from "vitest";
import type { ChangeTopic } from "#core/base/channels.ts";
import { setAppSetting } from "#data/base/settings.ts";
import { insertProject } from "#data/projects/records.ts";
import { auditActor } from "../host/app-core.ts";
import { testCore } from "../testing/core.ts";
import { sessionCommands } from "./session-commands.ts";

function session(options: { hook?: () => Promise<void> } = {}) {
  const topics: ChangeTopic[] = [];
  const core = testCore({ emit: (topic) => void topics.push(topic) });
  const signOutState = { running: false };
  const beforeSignOut = options.hook ? [options.hook] : [];
  const connectivity = { online: () => false, offlineSince: () => "2026-03-01T00:00:00.000Z" };
  const commands = sessionCommands({ core, connectivity, server: { clear() {} }, beforeSignOut, signOutState });
  return { core, topics, signOutState, commands };
}

test("the session tells the account only while there is a token", async () => {
  const { core, commands } = session();
  core.secrets.write("accountName", "Cô Lan");
  core.secrets.write("accountEmail", "");
  expect(await commands.getSession({})).toEqual({
    ok: true,
    data: {
      aiSource: "server",
      hasAccount: false,
      unitName: null,
      accountName: null,
      accountEmail: null,
      online: false,
      offlineSince: "2026-03-01T00:00:00.000Z",
      platform: "linux",
      appVersion: "1.2.3",
      glass: false,
      fullScreen: false,
      profile: { name: null, honorific: null, avatar: null },
    },
  });
  core.secrets.write("deviceToken", "mã");
  expect(await commands.getSession({})).toMatchObject({ data: { accountName: "Cô Lan", accountEmail: null } });
});

test("a saved profile is shown; what the store holds otherwise counts as not set", async () => {
  const { core, commands, topics } = session();
  const profile = { name: "Lan", honorific: "co", avatar: "data:image/png;base64,AA==" };
  const shown = async () => ((await commands.getSession({})) as { data: { profile: object } }).data.profile;
  expect(await commands.saveProfile(profile)).toEqual({ ok: true, data: {} });
  expect(topics).toEqual(["session"]);
  expect(await shown()).toEqual(profile);

  await commands.saveProfile({ ...profile, name: "   " });
  for (const [key, value] of [
    ["honorific", "cô"],
    ["avatar", "data:image/gif;base64,AA=="],
  ] as const) {
    setAppSetting(core.store.db(), `profile.${key}`, value, new Date());
  }
  expect(await shown()).toEqual({ name: null, honorific: null, avatar: null });
  core.store.close();
  expect(await shown()).toEqual({ name: null, honorific: null, avatar: null });
});

test("two sign-outs are one run, which others can see, and only the whole phrase starts it", async () => {
  const runs: boolean[] = [];
  const { core, commands, signOutState } = session({ hook: async () => void runs.push(signOutState.running) });
  insertProject(core.store.db(), { level: "k12", name: "Toán 10" }, auditActor(core, "k12"));
  const summary = { projects: 1, artifacts: 0, packages: 0, exportFiles: 0, conversations: 0, aiOffProjects: 0 };
  expect(await commands.getStoreSummary({})).toEqual({ ok: true, data: summary });

  const refused = { ok: false, code: "INVALID_INPUT", params: { field: "confirmation" } };
  expect(await commands.signOut({ confirmation: "xoá kho" })).toEqual(refused);
  const confirmation = "XOÁ KHO".normalize("NFD");
  const both = [commands.signOut({ confirmation }), commands.signOut({ confirmation })];
  expect(await Promise.all(both)).toEqual(Array(2).fill({ ok: true, data: { done: true } }));
  expect(runs).toEqual([true]);
  expect(signOutState.running).toBe(false);
  expect(await commands.getStoreSummary({})).toEqual({ ok: true, data: { ...summary, projects: 0 } });
});
