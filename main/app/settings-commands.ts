import type { SettingsView } from "#core/app/settings.ts";
import type { MachineSettings } from "#data/app/machine-settings.ts";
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

interface SettingsNeeds {
  core: AppCore;
  /** Looks for an AI tool of the command line; null when this machine has none of the name. */
  findLocalTool?: (name: "claude" | "codex") => Promise<object | null>;
}

export function settingsCommands({ core, findLocalTool = async () => null }: SettingsNeeds) {
  return wrapCommands({
    getSettings: () => settingsView(core.machineSettings()),
    saveSettings: (patch) => {
      const saved = core.saveMachineSettings(patch);
      core.emit("settings");
      // The session tells the source of the AI too.
      if ("aiSource" in patch) core.emit("session");
      return settingsView(saved);
    },
    detectLocalAi: async () => {
      const [claude, codex] = await Promise.all([findLocalTool("claude"), findLocalTool("codex")]);
      return { claude: claude !== null, codex: codex !== null };
    },
  });
}
