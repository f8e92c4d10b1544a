/** The filters of the projects list. They live in the address, so that back and forward bring them back. */

import type { ProjectList } from "#core/app/project.ts";
import { LEVELS, type Level } from "#core/base/vocabularies.ts";
import type { CommandInput } from "#core/commands.ts";
import { type Route, type RouteParams, SEARCH_MAX } from "../../shell/routes.ts";

/** Without a status, active projects are listed. */
export type ProjectsFilter = { level?: Level; status?: "archived"; q?: string };

export const projectsFilterFromRoute = ({ params }: Route): ProjectsFilter => ({
  level: LEVELS.find((level) => level === params.level),
  status: params.status === "archived" ? "archived" : undefined,
  q: params.q?.slice(0, SEARCH_MAX) || undefined,
});

export const projectsRouteParams = ({ level, status, q }: ProjectsFilter): RouteParams => ({
  level,
  status,
  q: q || undefined,
});

export const projectsQuery = ({ level, status, q }: ProjectsFilter): CommandInput<"listProjects"> => ({
  level,
  status: status ?? "active",
  query: q?.trim() || undefined,
});

export const emptyProjectList: ProjectList = {
  rows: [],
  searched: 0,
  counts: { all: 0, k12: 0, course: 0, program: 0, archived: 0, aiOff: 0 },
};

let projectWasDeleted = false;

/** The project's own screen leaves this for the list, which it returns to and whose heading then takes the focus. */
export function noteProjectDeleted() {
  projectWasDeleted = true;
}

/** True once after each note. */
export function takeProjectDeletedNote() {
  const noted = projectWasDeleted;
  projectWasDeleted = false;
  return noted;
}
