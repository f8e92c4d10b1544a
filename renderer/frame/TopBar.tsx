/*
 * Draws the header above a document, with a path from the projects list through the project to the
 * current screen. The path appears only on a docked screen whose project is known; otherwise the
 * header is empty but for the Windows menu button, where that is asked for.
 */
import "./TopBar.css";
import type { Session } from "#core/app/session.ts";
import { Button } from "../kit/Button.tsx";
import { navigate } from "../shell/navigation.ts";
import { dockedScreens, projectRoute, type Route } from "../shell/routes.ts";
import { screenLabels } from "../texts/labels.ts";
import { AppMenuButton } from "./AppMenuButton.tsx";

/** Above a document: the way back to its project and to all of them. */
export function TopBar({
  route,
  session,
  project,
  withMenu = false,
  crumb,
}: {
  route: Route;
  session: Session;
  /**
   * Null leaves the whole path out, even on a docked screen.
   */
  project: { id: string; name: string } | null;
  /**
   * Has an effect on Windows alone.
   */
  withMenu?: boolean;
  /**
   * Read on the research screen only, where a general title takes its place if it is undefined.
   */
  crumb?: string;
}) {
  const { screen } = route;
  return (
    <header className="lx-top">
      {withMenu && session.platform === "win32" && <AppMenuButton compact />}
      {dockedScreens.has(screen) && project && (
        <nav className="lx-top__crumbs" aria-label="Đường dẫn">
          <Button variant="ghost" size="sm" onClick={() => navigate({ screen: "projects", params: {} })}>
            {screenLabels.projects}
          </Button>
          <span aria-hidden="true">/</span>
          <Button variant="ghost" size="sm" title={project.name} onClick={() => navigate(projectRoute(project.id))}>
            {project.name}
          </Button>
          <span aria-hidden="true">/</span>
          <span className="lx-top__current" aria-current="page">
            {screen === "research" ? (crumb ?? "Báo cáo nghiên cứu") : screenLabels[screen]}
          </span>
        </nav>
      )}
    </header>
  );
}
