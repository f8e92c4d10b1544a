/** What the screens without a document tell the assistant about themselves. */
import type { ActivityRow, ProjectList, ProjectRow } from "#core/app/project.ts";
import type { Session, UsageView } from "#core/app/session.ts";
import type { SettingsView } from "#core/app/settings.ts";
import { truncateText } from "#core/base/plain-text.ts";
import type { ScreenContext } from "./store.ts";

/** Within `max` UTF-16 units, with "…" where something is left out. */
export const clipText = (text: string, max: number) => truncateText(text, max, "…");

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

export const projectScreenContext = ({
  project,
  documents,
}: {
  project: ProjectRow;
  activity: ActivityRow[];
  /** At least one of its documents has been read; absent until that is known. */
  documents?: boolean;
}): ScreenContext => ({
  ...projectLoadingScreenContext(project.id),
  project: {
    id: project.id,
    name: project.name,
    aiOff: project.aiOff,
    archived: project.status === "archived",
    level: project.level,
    documents,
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
