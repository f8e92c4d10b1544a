/** Why no AI work can start just now: the network is gone, or this machine has no source of AI at all. */
import type { Session } from "#core/app/session.ts";
import { Button } from "../kit/Button.tsx";
import { appTexts } from "../texts/app-texts.ts";
import { navigate } from "./navigation.ts";
import { useSession } from "./session.ts";

/** Neither an account for the backend service nor a tool on this machine. No network mends that, only a choice. */
export const lacksAiSource = ({ aiSource, hasAccount }: Pick<Session, "aiSource" | "hasAccount">) =>
  aiSource === "server" && !hasAccount;

/** What a locked control says; null while AI work can start. `offlineText` is the screen's own for a missing network. */
export function useAiLock(offlineText: string) {
  const session = useSession();
  if (lacksAiSource(session)) return appTexts.noAiSourceLock;
  return session.online ? null : offlineText;
}

/** Leads to where a source is chosen. */
export const ChooseAiSourceButton = () => (
  <Button variant="secondary" size="sm" onClick={() => navigate({ screen: "settings", params: { tab: "ai" } })}>
    {appTexts.chooseAiSource}
  </Button>
);
