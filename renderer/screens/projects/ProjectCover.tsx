import "./ProjectCover.css";
import type { ProjectRow } from "#core/app/project.ts";
import { initials } from "../../texts/formats.ts";

/** An exercise book with the first letters of the project's name: always the same colour for the same project. */
export const ProjectCover = ({
  project,
  size = "md",
}: {
  project: Pick<ProjectRow, "id" | "name">;
  size?: "md" | "lg";
}) => (
  <span className={`lx-cover lx-cover--${size} lx-cover--${coverStyle(project.id)}`} aria-hidden="true">
    {initials(project.name)}
  </span>
);

const COVER_STYLES = ["exam", "lesson", "deck", "solve", "research", "quiz"];

export function coverStyle(text: string) {
  let hash = 0;
  for (let index = 0; index < text.length; index += 1) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) >>> 0;
  return COVER_STYLES[hash % COVER_STYLES.length]!;
}
