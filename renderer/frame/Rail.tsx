/*
 * Lays out the column from top to bottom: the Windows menu button, the logo, the main navigation,
 * the recent conversations and the foot with the account. It keeps no state of its own: the route
 * decides which entry is marked, and the session supplies the platform and the teacher's details.
 * Clicks go out either through `navigate` or through the assistant store, and a new chat needs
 * both.
 */
import "./Rail.css";
import type { Session } from "#core/app/session.ts";
import { useAssistant } from "../assistant/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Button } from "../kit/Button.tsx";
import { classes } from "../kit/classes.ts";
import { IconButton } from "../kit/IconButton.tsx";
import { Logo } from "../kit/Logo.tsx";
import { navigate } from "../shell/navigation.ts";
import { dockedScreens, type Route } from "../shell/routes.ts";
import { profileOf } from "../texts/formats.ts";
import { screenLabels } from "../texts/labels.ts";
import { AppMenuButton } from "./AppMenuButton.tsx";
import { HelpMenu } from "./HelpMenu.tsx";
import { RecentConversations } from "./RecentConversations.tsx";

/** The left column of the window. `onHide` is given where it was called up beside a document. */
export function Rail({ route, session, onHide }: { route: Route; session: Session; onHide?: () => void }) {
  const { screen } = route;
  const showConversation = useAssistant((store) => store.showConversation);
  const requestFocus = useAssistant((store) => store.requestFocus);
  // A screen in `dockedScreens` counts as part of the projects, so that entry stays marked while
  // the teacher works inside a document.
  const inProjects = screen === "projects" || screen === "project" || dockedScreens.has(screen);

  // Shared by the logo and the new chat button. It works on the home screen too: there the route
  // stays the same, and clearing the conversation is what the teacher notices.
  function startChat() {
    navigate({ screen: "home", params: {} });
    // The arguments are project and conversation, as in `RecentConversations`. Null for both
    // leaves no earlier chat selected.
    showConversation(null, null);
    requestFocus();
  }

  return (
    <aside className="lx-rail" data-tour="rail">
      <div className="lx-rail__top">
        {session.platform === "win32" && (
          <div className="lx-rail__head">
            <AppMenuButton />
          </div>
        )}
        <div className="lx-rail__brand">
          <button type="button" className="lx-rail__logo" aria-label={screenLabels.home} onClick={startChat}>
            <Logo size="rail" />
          </button>
          {onHide && <IconButton icon="sidebar" label="Thu gọn thanh bên" onClick={onHide} />}
        </div>
      </div>
      <nav className="lx-rail__nav" aria-label="Điều hướng chính">
        <Button
          variant="ghost"
          leftIcon="chat-new"
          aria-current={screen === "home" ? "page" : undefined}
          onClick={startChat}
        >
          Đoạn chat mới
        </Button>
        <Button
          variant="ghost"
          leftIcon="folder"
          aria-current={inProjects ? "page" : undefined}
          onClick={() => navigate({ screen: "projects", params: {} })}
        >
          {screenLabels.projects}
        </Button>
      </nav>
      <RecentConversations route={route} />
      <RailFoot screen={screen} session={session} />
    </aside>
  );
}

/**
 * Shows who is signed in, with help and settings beside it. The help menu is fixed to its compact
 * form here, so it shows the icon without a word.
 */
function RailFoot({ screen, session }: { screen: Route["screen"]; session: Session }) {
  // `name` may be null: the avatar then gets an empty string, and the tooltip is left out.
  const { name, avatar } = profileOf(session);
  const { accountEmail, platform } = session;
  // The settings button is highlighted on the usage screen as well, but `aria-current` is set for
  // the settings screen alone, since usage is a different page.
  return (
    <div className="lx-rail__foot">
      <Avatar className="lx-rail__avatar" name={name ?? ""} src={avatar} />
      <div className="lx-rail__teacher">
        <div className="lx-rail__name" title={name ?? undefined}>
          {name}
        </div>
        {accountEmail && (
          <div className="lx-rail__email" title={accountEmail}>
            {accountEmail}
          </div>
        )}
      </div>
      <HelpMenu compact platform={platform} />
      <IconButton
        icon="settings"
        label={screenLabels.settings}
        className={classes((screen === "settings" || screen === "usage") && "lx-rail__active")}
        aria-current={screen === "settings" ? "page" : undefined}
        data-tour="rail-settings"
        onClick={() => navigate({ screen: "settings", params: {} })}
      />
    </div>
  );
}
