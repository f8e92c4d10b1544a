/*
 * Builds the menu behind the info icon and keeps the open state of the shortcuts dialog next to
 * it. Choosing an entry either calls the replay function from `useOnboarding` or mounts the
 * dialog, which goes away again when its close callback resets that state.
 */
import { useState } from "react";
import type { Platform } from "#core/app/session.ts";
import { Icon } from "../kit/icons.tsx";
import { Menu } from "../kit/Menu.tsx";
import { useOnboarding } from "../shell/onboarding.ts";
import { onboardingTexts as texts } from "../texts/onboarding-texts.ts";
import { ShortcutsDialog } from "./ShortcutsDialog.tsx";

/** Offers what there is to explain. */
export function HelpMenu({ compact, platform }: { compact: boolean; platform: Platform }) {
  const { view, replay } = useOnboarding();
  const [showsKeys, setShowsKeys] = useState(false);

  // The replay entry is there only while `view` is truthy; without it the menu holds the shortcuts
  // entry alone.
  const items = [
    ...(view ? [{ id: "replay", label: texts.replay, onSelect: replay }] : []),
    { id: "keys", label: texts.shortcuts, onSelect: () => setShowsKeys(true) },
  ];
  return (
    <div className="lx-rail__help" data-tour="rail-help">
      <Menu
        label={
          <>
            <Icon name="info" size={20} />
            {!compact && texts.help}
          </>
        }
        accessibleLabel={texts.help}
        items={items}
      />
      {showsKeys && <ShortcutsDialog platform={platform} onClose={() => setShowsKeys(false)} />}
    </div>
  );
}
