import "./ProjectCover.css";
import type { ProjectRow } from "#core/project.ts";
import { coverClass, coverStyle, initials } from "../shell/formats.ts";

/** An exercise book with the first letters of the project's name: always the same colour for the same project. */
export const ProjectCover = ({ project }: { project: Pick<ProjectRow, "id" | "name"> }) => (
  <span className={coverClass(coverStyle(project.id))} aria-hidden="true">
    {initials(project.name)}
  </span>
);
