/*
 * Draws the settings page with one tab open at a time. The open tab is read from the route's
 * params instead of being kept in state, so a click on a tab is a navigation. One `failure` text
 * serves the whole page: `useSettings`, the assistant group and the account tab write it, and the
 * banner above the tabs shows it. Settings flow down from `useSettings` and changes return through
 * its `save`, while the profile rows and the estimate switch work from sources of their own.
 */
import "./SettingsScreen.css";
import { useId, useState } from "react";
import { settingsScreenContext } from "../../assistant/screen-contexts.ts";
import { usePublishScreenContext } from "../../assistant/store.ts";
import { Avatar } from "../../kit/Avatar.tsx";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { SettingsGroup, SettingsRow } from "../../kit/Settings.tsx";
import { Switch } from "../../kit/Switch.tsx";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate, useRoute } from "../../shell/navigation.ts";
import { useOnboarding } from "../../shell/onboarding.ts";
import { useSession } from "../../shell/session.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { profileOf } from "../../texts/formats.ts";
import { screenLabels } from "../../texts/labels.ts";
import { alwaysEstimate, setAlwaysEstimate } from "../jobs/always-estimate.ts";
import { UpdateSection } from "../updates/UpdateSection.tsx";
import { UsagePanel } from "../usage/UsagePanel.tsx";
import { AccountTab } from "./AccountTab.tsx";
import { AiSourceChoice } from "./AiSourceChoice.tsx";
import { AssistantGroup } from "./AssistantGroup.tsx";
import { aiSourceHelp, settingsTabs } from "./choices.ts";
import { TeachingProfilesRows } from "./TeachingProfilesRows.tsx";
import { useSettings } from "./use-settings.ts";

/** Every choice is stored at once; only the profile has a button of its own to save it. */
export function SettingsScreen() {
  const session = useSession();
  const headingId = useId();
  const { params } = useRoute();
  const [failure, setFailure] = useState<string | null>(null);
  const { settings, save } = useSettings(setFailure);
  // Held above the tabs because the general and the account tab both receive it, and what a tab
  // holds itself is lost when another one opens.
  const summary = useCommandQuery("getStoreSummary", {}, { domains: ["projects", "conversation"] });
  const { data: localAi } = useCommandQuery("detectLocalAi", {}, { domains: ["settings"] });
  usePublishScreenContext(settingsScreenContext({ settings }));

  // Until the detection has answered, the spread adds nothing and `claude` and `codex` are absent.
  // `aiSourceHelp` reacts to an exact `false`, so a chosen "claude" shows no banner while the
  // answer is pending, and shows one once `claude: false` arrives.
  const found = { server: session.hasAccount, ...localAi };
  const sourceHelp = aiSourceHelp(settings.aiSource, found);
  // A missing or unknown `tab` in the route, say "xyz", falls back to the first entry, "general".
  const { id: tab, label } = settingsTabs.find(({ id }) => id === params.tab) ?? settingsTabs[0];

  return (
    <div className="lx-page lx-settings">
      <h1 ref={focusIfIdle} tabIndex={-1}>
        {screenLabels.settings}
      </h1>
      {failure && <Banner tone="error">{failure}</Banner>}
      <nav className="lx-settings__tabs" aria-label="Mục cài đặt">
        {settingsTabs.map(({ id, label, icon }) => (
          <Button
            key={id}
            variant="ghost"
            leftIcon={icon}
            aria-current={id === tab ? "page" : undefined}
            onClick={({ currentTarget }) => {
              navigate({ screen: "settings", params: { tab: id } }, { replace: true });
              // It begins at its top, however far down the teacher was in the one before.
              const scroller = currentTarget.closest("main");
              // The scrolling element lies outside this component, so the new `key` of the section
              // does not reset its offset. Without a `main` around the screen there is nothing to
              // scroll.
              if (scroller) scroller.scrollTop = 0;
            }}
          >
            {label}
          </Button>
        ))}
      </nav>
      <section key={tab} className="lx-settings__tab" aria-labelledby={headingId}>
        <h2 id={headingId}>{label}</h2>
        {tab === "general" && (
          <>
            <ProfileGroup />
            <AssistantGroup
              settings={settings}
              save={save}
              summary={summary.data}
              reloadSummary={summary.reload}
              report={setFailure}
            />
            <UpdateSection />
          </>
        )}
        {tab === "account" && <AccountTab summary={summary.data} report={setFailure} />}
        {tab === "ai" && (
          <>
            {sourceHelp && <Banner tone="info">{sourceHelp}</Banner>}
            <AiSourceChoice value={settings.aiSource} found={found} onChange={(aiSource) => save({ aiSource })} />
          </>
        )}
        {tab === "usage" && (
          <>
            <EstimateChoice />
            <UsagePanel />
          </>
        )}
      </section>
    </div>
  );
}

function ProfileGroup() {
  const session = useSession();
  const { name, avatar } = profileOf(session);
  const email = session.accountEmail;
  const hasLevels = useOnboarding().view !== null;
  // One known part is enough for the row: with an email alone, the name and the avatar's name
  // become empty text. The group disappears when there are no levels to show either.
  const isKnown = name !== null || avatar !== null || email !== null;
  if (!isKnown && !hasLevels) return null;
  return (
    <SettingsGroup title="Hồ sơ">
      {isKnown && (
        <SettingsRow lead={<Avatar name={name ?? ""} src={avatar} />} name={name ?? ""} description={email} />
      )}
      {hasLevels && <TeachingProfilesRows />}
    </SettingsGroup>
  );
}

function EstimateChoice() {
  // The stored choice is taken at mount and nothing here follows later changes to it. Opening the
  // tab again mounts this anew and reads it again.
  const [isOn, setOn] = useState(alwaysEstimate);
  const name = "Luôn hiện ước tính trước khi chạy";
  return (
    <div className="lx-st-box">
      <SettingsRow
        name={name}
        tip="Tắt thì hộp ước tính chỉ hiện khi ước tính vượt ngân sách còn lại hoặc khi sinh lại."
        control={
          <Switch
            label={name}
            checked={isOn}
            onChange={(on) => {
              // The first call stores the choice and the second redraws the switch, which would
              // otherwise stay at its old position.
              setAlwaysEstimate(on);
              setOn(on);
            }}
          />
        }
      />
    </div>
  );
}
