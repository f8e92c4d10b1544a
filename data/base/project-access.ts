/** Whether a project takes a change, asked inside the transaction that makes it. */
import type { DatabaseSync } from "node:sqlite";
import { sql } from "./database.ts";
import { ProjectArchivedError, ProjectNotFoundError } from "./errors.ts";

/** With `writable` false an archived project passes too. */
export function checkProjectWritable(db: DatabaseSync, projectId: string, { writable }: { writable: boolean }) {
  const project = sql(db, "SELECT status FROM project WHERE id = ?").get(projectId);
  if (!project) throw new ProjectNotFoundError(projectId);
  if (writable && project.status === "archived") throw new ProjectArchivedError(projectId);
}
