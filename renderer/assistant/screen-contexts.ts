/** What the screens without a document tell the assistant about themselves. */
import type { ProjectList, ProjectRow } from "#core/app/project.ts";
import type { Session, UsageView } from "#core/app/session.ts";
import type { SettingsView } from "#core/app/settings.ts";
import type { ScreenContext } from "./store.ts";

const withoutProject = { projectId: null, project: null, items: [] };

export const homeScreenContext = (_shown: { recent: ProjectRow[] }): ScreenContext => ({
  ...withoutProject,
  screen: "home",
  commands: ["open_screen", "create_project"],
});

export const projectsScreenContext = (_shown: { list: ProjectList; now: Date }): ScreenContext => ({
  ...withoutProject,
  screen: "projects",
  commands: ["open_screen", "create_project"],
});

/** Until the project has loaded. */
export const projectLoadingScreenContext = (projectId: string): ScreenContext => ({
  screen: "project",
  projectId,
  project: null,
  items: [],
  commands: ["open_screen"],
});

export const projectScreenContext = ({ project }: { project: ProjectRow }): ScreenContext => ({
  ...projectLoadingScreenContext(project.id),
  project: {
    id: project.id,
    name: project.name,
    aiOff: project.aiOff,
    archived: project.status === "archived",
    level: project.level,
  },
});

export const usageScreenContext = (_shown: { usage: UsageView | null; session: Session }): ScreenContext => ({
  ...withoutProject,
  screen: "usage",
  commands: ["open_screen"],
});

export const settingsScreenContext = (_shown: { settings: SettingsView; session: Session }): ScreenContext => ({
  ...withoutProject,
  screen: "settings",
  commands: ["open_screen"],
});
