/*
 * Runs the settings commands on a test core that records every emitted topic, and checks both the
 * answers and the topics after each partial save.
 */
import { expect, test } from "vitest";
import type { ChangeTopic } from "#core/base/channels.ts";
import { testCore } from "../testing/core.ts";
import { settingsCommands } from "./settings-commands.ts";

test("settings are saved in part, and whoever shows the AI's source hears of a new one", async () => {
  const topics: ChangeTopic[] = [];
  const core = testCore({ emit: (topic) => void topics.push(topic) });
  const commands = settingsCommands({ core });
  const settings = {
    assistantPanelOpen: true,
    assistantAutoContext: true,
    chatRetentionDays: null,
    aiSource: "server",
    deckTemplateLast: null,
  };
  expect(await commands.saveSettings({ chatRetentionDays: null })).toEqual({ ok: true, data: settings });
  expect(topics).toEqual(["settings"]);
  // The source already was "server", as the first answer shows. The session is announced all the
  // same, since the command looks at whether the patch has the key, not at whether its value
  // changed.
  expect(await commands.saveSettings({ aiSource: "server" })).toEqual({ ok: true, data: settings });
  expect(topics).toEqual(["settings", "settings", "session"]);
  expect(await commands.saveSettings({ theme: "dark" })).toEqual({ ok: false, code: "INVALID_INPUT" });
  expect(await commands.getSettings({})).toEqual({ ok: true, data: settings });
});
