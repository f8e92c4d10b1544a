/*
 * Loads the settings and the usage, then builds the workspace inside the assistant and onboarding
 * providers. The settings hold back the first drawing, the usage does not. Opening or closing the
 * assistant panel is written back through `saveSettings`.
 */
import type { Session } from "#core/app/session.ts";
import { AssistantProvider } from "../assistant/AssistantProvider.tsx";
import { OnboardingProvider } from "../screens/onboarding/OnboardingProvider.tsx";
import { defaultSettings } from "../screens/settings/choices.ts";
import { callCommand } from "../shell/bridge.ts";
import { useCommandQuery } from "../shell/use-command-query.ts";
import { AppShell } from "./AppShell.tsx";
import { OpeningPage } from "./OpeningPage.tsx";

/** Reads what the frame needs besides the session. Neither reading keeps the teacher out when it fails. */
export function WorkspaceLoader({ session }: { session: Session }) {
  const settings = useCommandQuery("getSettings", {}, { domains: ["settings"] });
  // Null both while the reading runs and after it failed, so the frame is drawn without waiting
  // for it.
  const { data: usage = null } = useCommandQuery("getUsage", {}, { domains: ["usage"] });

  // Loaded settings come first, the defaults stand in after an error, and with neither the opening
  // page stays.
  const settingsInUse = settings.data ?? (settings.error && defaultSettings);
  if (!settingsInUse) return <OpeningPage />;
  return (
    <AssistantProvider
      session={session}
      usage={usage}
      settings={settingsInUse}
      onPanelChange={(open) => callCommand("saveSettings", { assistantPanelOpen: open })}
    >
      <OnboardingProvider>
        <AppShell session={session} usage={usage} />
      </OnboardingProvider>
    </AssistantProvider>
  );
}
