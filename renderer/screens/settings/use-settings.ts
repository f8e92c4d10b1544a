import { useEffect, useEffectEvent, useState } from "react";
import type { SettingsView } from "#core/app/settings.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { defaultSettings } from "./choices.ts";

/** The stored settings. What the teacher changes shows at once, until the main process has told what it stored. */
export function useSettings(report: (failure: string | null) => void) {
  const { data, error, reload, show } = useCommandQuery("getSettings", {}, { domains: ["settings"] });
  const [changes, setChanges] = useState<Partial<SettingsView>>({});
  const [saving, setSaving] = useState(0);

  // Every save is followed by a reading, whose answer then holds.
  const takeStored = useEffectEvent(() => {
    if (saving === 0) setChanges({});
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer brings a new record, of settings or of a failure
  useEffect(() => takeStored(), [data, error]);

  async function save(change: Partial<SettingsView>) {
    report(null);
    setChanges((earlier) => ({ ...earlier, ...change }));
    setSaving((count) => count + 1);
    const reply = await callCommand("saveSettings", change);
    setSaving((count) => count - 1);
    if (reply.ok) return show(reply.data);
    report(errorMessage(reply.code, reply));
    reload();
  }
  return { settings: { ...(data ?? defaultSettings), ...changes }, save };
}
