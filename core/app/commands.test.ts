/*
 * Feeds payloads to the input schemas of commands and compares the issues with a list of expected
 * ones; no command is run. An empty list means that the payload is accepted. The rows sit on both
 * sides of a limit or rule.
 */
import { expect, test } from "vitest";
import { CONVERSATION_COMMANDS } from "../assistant/commands.ts";
import { BASE_COMMANDS, SIGN_OUT_PHRASE } from "./commands.ts";

/**
 * Only `input` of each entry is used below.
 */
const { signOut, saveProfile, saveOnboarding, saveSettings, deleteProject } = BASE_COMMANDS;
const { listRecentConversations } = CONVERSATION_COMMANDS;
const profile = { honorific: null, avatar: null };
const id = "0a1b2c3d-0000-0000-0000-00000000000f";
/**
 * Expected for a missing status as well as for a wrong one.
 */
const onlyWithStopped = ["stoppedAt: bước dừng chỉ đi với trạng thái stopped"];

// Limits count differently: 41 emoji are 82 UTF-16 units and break the 80 of a profile name, while
// 200 emoji pass as a project name, which counts code points. The 81 blanks pass because trimming
// comes first.
test.each([
  [signOut, { confirmation: SIGN_OUT_PHRASE.normalize("NFD") }, []],
  [signOut, { confirmation: "XÓA KHO" }, []],
  [signOut, { confirmation: "XOA KHO" }, ["confirmation"]],
  [signOut, { confirmation: `${SIGN_OUT_PHRASE} ` }, ["confirmation"]],
  [saveProfile, { ...profile, name: " ".repeat(81) }, []],
  [saveProfile, { ...profile, name: "😀".repeat(41) }, ["name"]],
  [saveOnboarding, { stoppedAt: "rail" }, onlyWithStopped],
  [saveOnboarding, { stoppedAt: "rail", status: "done" }, onlyWithStopped],
  [saveOnboarding, { stoppedAt: "rail", status: "stopped" }, []],
  [saveOnboarding, { stoppedAt: null }, []],
  [saveOnboarding, { status: "new" }, ["status"]],
  [saveOnboarding, { profiles: ["k12", "k12"] }, ["profiles: hồ sơ bị lặp"]],
  [saveSettings, {}, []],
  [saveSettings, { chatRetentionDays: 60 }, ["chatRetentionDays"]],
  [deleteProject, { id, confirmName: "😀".repeat(200) }, []],
  [deleteProject, { id, confirmName: "😀".repeat(201) }, ["confirmName"]],
  [listRecentConversations, {}, ["limit"]],
])("the input of a command: %#", ({ input }, payload, expected) => {
  const issues = input.safeParse(payload).error?.issues ?? [];
  // Adds the message only for the schemas' own Vietnamese texts, so the wording of zod's built-in
  // messages does not matter.
  const named = issues.map(
    ({ path, message }) => path.join(".") + (/^(bước|hồ sơ)/.test(message) ? `: ${message}` : ""),
  );
  expect(named).toEqual(expected);
});
