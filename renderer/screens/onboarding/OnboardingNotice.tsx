/*
 * Shows the current notice of the onboarding state as a banner, and nothing while there is none;
 * its close button calls `dismissNotice` from that same state.
 */
import { Banner } from "../../kit/Banner.tsx";
import { IconButton } from "../../kit/IconButton.tsx";
import { useOnboarding } from "../../shell/onboarding.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";

export function OnboardingNotice() {
  const { notice, dismissNotice } = useOnboarding();
  if (!notice) return null;
  return (
    <div className="lx-onb-notice">
      <Banner
        tone={notice.tone}
        action={<IconButton icon="close" label={onboardingTexts.noticeClose} onClick={dismissNotice} />}
      >
        {notice.text}
      </Banner>
    </div>
  );
}
