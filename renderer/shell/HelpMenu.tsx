import { useState } from "react";
import type { Platform } from "#core/app/session.ts";
import { useAssistant } from "../assistant/store.ts";
import { Icon } from "../kit/icons.tsx";
import { Menu } from "../kit/Menu.tsx";
import { onboardingTexts as texts } from "../texts/onboarding-texts.ts";
import { useOnboarding } from "./onboarding.ts";
import { ShortcutsDialog } from "./ShortcutsDialog.tsx";

/** Offers what there is to explain: without a tour and without an assistant, nothing. */
export function HelpMenu({ compact, platform }: { compact: boolean; platform: Platform }) {
  const { view, replay } = useOnboarding();
  const assistant = useAssistant();
  const [showsKeys, setShowsKeys] = useState(false);

  const items = [
    ...(view ? [{ id: "replay", label: texts.replay, onSelect: replay }] : []),
    ...(assistant ? [{ id: "keys", label: texts.shortcuts, onSelect: () => setShowsKeys(true) }] : []),
  ];
  if (items.length === 0) return null;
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
