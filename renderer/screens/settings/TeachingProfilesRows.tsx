/*
 * Lets the teacher tick levels and shows the new ticks before they are stored. `choose` puts the
 * wanted list in `pending`, which the boxes draw in place of `profiles` until both hold the same
 * levels or the save fails.
 */
import { useId, useState } from "react";
import type { Level } from "#core/base/vocabularies.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Checkbox } from "../../kit/Checkbox.tsx";
import { SettingsRow } from "../../kit/Settings.tsx";
import { useOnboarding } from "../../shell/onboarding.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { onboardingTexts as texts, userLevels } from "../../texts/onboarding-texts.ts";
import { sameMembers } from "./choices.ts";

/** The levels that the teacher works at, and the way back to the welcome. */
export function TeachingProfilesRows() {
  const { profiles, saveProfiles, replay } = useOnboarding();
  const nameId = useId();
  /** Shown in place of the stored ones until they have followed. */
  const [pending, setPending] = useState<Level[] | null>(null);
  const [warning, setWarning] = useState<string | null>(null);
  // Setting state while rendering makes React render again at once, and the null then ends the
  // condition, so it cannot loop.
  if (pending && sameMembers(pending, profiles)) setPending(null);
  const shown = pending ?? profiles;

  async function choose(changed: Level, chosen: boolean) {
    // Walking `userLevels` keeps the order fixed whatever the order of clicks: with A and C shown,
    // ticking B gives A, B, C. Starting from `shown` lets a second click build on one still being
    // saved.
    const levels = userLevels
      .map(({ level }) => level)
      .filter((level) => (level === changed ? chosen : shown.includes(level)));
    // Refused before `pending` changes, so the last box stays ticked and nothing is sent.
    if (levels.length === 0) return setWarning(texts.profilesNeedOne);
    setWarning(null);
    setPending(levels);
    // On success `pending` stays, since clearing it before `profiles` has followed would flash the
    // old ticks.
    if (await saveProfiles(levels)) return;
    setPending(null);
    setWarning(appTexts.storeFailed);
  }

  return (
    <>
      <SettingsRow
        name={<span id={nameId}>{texts.profilesLegend}</span>}
        description={texts.settingsHint}
        control={
          // biome-ignore lint/a11y/useSemanticElements: its name stands in another part of the row
          <div role="group" aria-labelledby={nameId} className="lx-settings__levels">
            {userLevels.map(({ level, label }) => (
              <Checkbox
                key={level}
                label={label}
                checked={shown.includes(level)}
                onChange={({ target }) => choose(level, target.checked)}
              />
            ))}
          </div>
        }
      />
      {warning && <Banner tone="warning">{warning}</Banner>}
      <SettingsRow
        name={texts.settingsGuide}
        control={
          <Button variant="secondary" size="sm" leftIcon="info" onClick={replay}>
            {texts.settingsReplay}
          </Button>
        }
      />
    </>
  );
}
