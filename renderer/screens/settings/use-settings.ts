import { useState } from "react";
import type { SettingsView } from "#core/settings.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { defaultSettings } from "../settings-choices.ts";

/** The stored settings. What the teacher changes shows at once, until the main process has told what it stored. */
export function useSettings(report: (failure: string | null) => void) {
  const { data = defaultSettings, loading, reload } = useCommandQuery("getSettings", {}, { domains: ["settings"] });
  const [changes, setChanges] = useState<Partial<SettingsView>>({});
  const [saving, setSaving] = useState(0);
  if (saving === 0 && !loading && Object.keys(changes).length > 0) setChanges({});

  async function save(change: Partial<SettingsView>) {
    report(null);
    setChanges((earlier) => ({ ...earlier, ...change }));
    setSaving((count) => count + 1);
    const reply = await callCommand("saveSettings", change);
    if (!reply.ok) report(errorMessage(reply.code, reply));
    setSaving((count) => count - 1);
    reload();
  }
  return { settings: { ...data, ...changes }, save };
}
