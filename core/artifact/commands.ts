/**
 * What the commands for exams, lesson plans and decks have in common: how they name a version, and the project in which
 * they create.
 */
import { z } from "zod";
import { ProjectName } from "../base/text.ts";
import { Revision, Uuid } from "../base/values.ts";

/** The fields by which a command names a version, and an edit also the revision it starts from. */
export const versionFields = { artifactId: Uuid, versionId: Uuid };
export const editFields = { ...versionFields, revision: Revision };

/** Where an artifact is created: in a project or, when `projectId` is null, in a new one, which may be given a name. */
export const placeFields = { projectId: Uuid.nullable(), projectName: ProjectName.optional() };

/** Only a new project is given a name. */
export const placeRule = z.refine<{ projectId: string | null; projectName?: string | undefined }>(
  ({ projectId, projectName }) => projectId === null || projectName === undefined,
  { path: ["projectName"], error: "projectName chỉ đi với dự án mới" },
);
