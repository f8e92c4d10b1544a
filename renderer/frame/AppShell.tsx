import "./AppShell.css";
import { useEffect, useState } from "react";
import type { Session, UsageView } from "#core/app/session.ts";
import { AssistantActionsContext, useAssistant } from "../assistant/store.ts";
import { classes } from "../kit/classes.ts";
import { OnboardingNotice } from "../screens/onboarding/OnboardingNotice.tsx";
import { UpdateDialog } from "../screens/updates/UpdateDialog.tsx";
import { callCommand } from "../shell/bridge.ts";
import { lazyScreen } from "../shell/lazy-screen.tsx";
import { useRoute } from "../shell/navigation.ts";
import { useOnboarding } from "../shell/onboarding.ts";
import { dockedScreens, type Route, screenKey } from "../shell/routes.ts";
import { Rail } from "./Rail.tsx";
import { ScreenGuard } from "./ScreenGuard.tsx";
import { ShellBanners } from "./ShellBanners.tsx";
import { screenTable } from "./screen-table.ts";
import { TopBar } from "./TopBar.tsx";
import { useAssistantShortcut } from "./use-assistant-shortcut.ts";
import { useShellActions } from "./use-shell-actions.tsx";

const AssistantPanel = lazyScreen(async () => (await import("../assistant/AssistantPanel.tsx")).AssistantPanel);

/** Everything between the window and the current screen. */
export function AppShell({ session, usage }: { session: Session; usage: UsageView | null }) {
  const route = useRoute();
  const panel = useAssistant((store) => store.panel);
  const { tour } = useOnboarding();
  const { actions, dialogs } = useShellActions();
  /** Whether the teacher called up the rail beside a document. */
  const [railCalled, setRailCalled] = useState(false);
  useAssistantShortcut(route, session.platform);
  const projectId = route.params.id;
  useEffect(() => {
    // Puts the project first among the recent ones. That this failed is no news: the screen says what is wrong.
    if (projectId) callCommand("openProject", { id: projectId });
  }, [projectId]);

  const docked = dockedScreens.has(route.screen);
  const hasRail = !docked || railCalled || tour !== null;
  const screenHidden = docked && panel === "expanded";
  const Screen = screenTable[route.screen];

  return (
    <AssistantActionsContext value={actions}>
      <div
        className={classes(
          "lx-shell",
          docked && "lx-shell--panel",
          !hasRail && "lx-shell--norail",
          screenHidden && "lx-shell--expanded",
        )}
      >
        {hasRail && <Rail route={route} session={session} onHide={docked ? () => setRailCalled(false) : undefined} />}
        <div className="lx-shell__work">
          {docked && <PublishedTopBar route={route} session={session} withMenu={!hasRail} />}
          <div className="lx-shell__sheet">
            <OnboardingNotice />
            <ShellBanners route={route} session={session} usage={usage} />
            <div className="lx-shell__body">
              {docked && (
                <div className={`lx-shell__dock lx-shell__dock--${panel}`}>
                  <ScreenGuard>
                    <AssistantPanel
                      actions={actions}
                      sidebar={{ open: railCalled, toggle: () => setRailCalled((called) => !called) }}
                    />
                  </ScreenGuard>
                </div>
              )}
              {/* A new element for each thing shown: it begins at its top. */}
              <main key={screenKey(route)} className="lx-shell__main" hidden={screenHidden}>
                <ScreenGuard>
                  <Screen route={route} />
                </ScreenGuard>
              </main>
            </div>
          </div>
        </div>
      </div>
      <UpdateDialog paused={tour !== null} />
      {dialogs}
    </AssistantActionsContext>
  );
}

/** Names what the screen has published. On its own, so that newer facts do not draw the screen a second time. */
function PublishedTopBar(bar: { route: Route; session: Session; withMenu: boolean }) {
  const context = useAssistant((store) => store.screen);
  return <TopBar {...bar} project={context?.project ?? null} crumb={context?.crumb} />;
}
