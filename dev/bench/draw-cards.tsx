/** Runs in the interface's page: React draws cards of projects that it has in memory, and nothing else happens. */
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import type { ProjectRow } from "#core/app/project.ts";
import { ProjectCard } from "#renderer/screens/projects/ProjectCard.tsx";

let root: Root | undefined;
const nothing = () => {};

export function drawCards(place: Element, rows: ProjectRow[]) {
  root = createRoot(place);
  const list = (
    <div className="lx-page">
      <ul className="lx-projects__grid">
        {rows.map((row) => (
          <ProjectCard key={row.id} row={row} onArchive={nothing} onDelete={nothing} />
        ))}
      </ul>
    </div>
  );
  flushSync(() => root!.render(list));
}

export const removeCards = () => root?.unmount();
