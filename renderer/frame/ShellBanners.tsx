import { useEffect, useState } from "react";
import type { Session, UsageView } from "#core/app/session.ts";
import { Banner } from "../kit/Banner.tsx";
import { IconButton } from "../kit/IconButton.tsx";
import { ChooseAiSourceButton, lacksAiSource } from "../shell/ai-lock.tsx";
import type { Route } from "../shell/routes.ts";
import { dismissUntoldExport, useUntoldExport } from "../shell/use-export.ts";
import { appTexts } from "../texts/app-texts.ts";
import { onboardingTexts } from "../texts/onboarding-texts.ts";
import { budgetAlert, offlineBannerText, showOnce } from "./notices.ts";

/**
 * That the account could not be kept, that no AI source is set up or the network is gone, as long as it is so; what came
 * of an export that the teacher did not wait for; and on the home screen, once a month for each level, the AI budget.
 */
export function ShellBanners({ route, session, usage }: { route: Route; session: Session; usage: UsageView | null }) {
  const atHome = route.screen === "home";
  const alert = atHome ? budgetAlert(usage) : null;
  const key = alert?.key;
  /** The alert that this visit of the home screen may show. */
  const [shownKey, setShownKey] = useState<string>();
  useEffect(() => {
    if (key && showOnce(key)) setShownKey(key);
  }, [key]);
  useEffect(() => {
    if (!atHome) setShownKey(undefined);
  }, [atHome]);

  // The settings say so themselves, in each tab that it concerns.
  const noSource = lacksAiSource(session) && route.screen !== "settings";
  const offline = lacksAiSource(session) ? null : offlineBannerText(session);
  const exported = useUntoldExport();
  const budget = alert && alert.key === shownKey ? alert.text : null;
  if (!session.accountNotKept && !noSource && !offline && !exported && !budget) return null;
  return (
    <div className="lx-banners">
      {session.accountNotKept && <Banner tone="warning">{appTexts.accountNotKept}</Banner>}
      {noSource && (
        <Banner tone="info" action={<ChooseAiSourceButton />}>
          {appTexts.noAiSource}
        </Banner>
      )}
      {offline && <Banner tone="warning">{offline}</Banner>}
      {exported && (
        <Banner
          tone={exported.tone}
          action={<IconButton icon="close" label={onboardingTexts.noticeClose} onClick={dismissUntoldExport} />}
        >
          {exported.text}
        </Banner>
      )}
      {budget && <Banner tone="warning">{budget}</Banner>}
    </div>
  );
}
