/*
 * Reads and saves the machine's settings for the interface and looks for local AI tools. Both
 * settings commands answer with the same reduced view.
 */
import type { SettingsView } from "#core/app/settings.ts";
import type { MachineSettings } from "#data/app/machine-settings.ts";
import { detectLocalTools } from "../ai/local/find-tool.ts";
import type { AppCore } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";

/** The settings that the interface may see and change. */
const settingsView = (settings: MachineSettings): SettingsView => ({
  assistantPanelOpen: settings.assistantPanelOpen,
  assistantAutoContext: settings.assistantAutoContext,
  chatRetentionDays: settings.chatRetentionDays,
  aiSource: settings.aiSource,
  deckTemplateLast: settings.deckTemplateLast,
});

export function settingsCommands({ core }: { core: AppCore }) {
  return wrapCommands({
    getSettings: () => settingsView(core.machineSettings()),
    saveSettings: (patch) => {
      const saved = core.saveMachineSettings(patch);
      // Only after the save, so that a listener who reads back gets the new values; a save that
      // throws announces nothing.
      core.emit("settings");
      // The session tells the source of the AI too.
      if ("aiSource" in patch) core.emit("session");
      // The whole view goes back, not just the patch: saving `chatRetentionDays` alone still
      // returns all five fields.
      return settingsView(saved);
    },
    detectLocalAi: () => detectLocalTools(),
  });
}
