/**
 * The rules of versions that hold for exams, lesson plans and decks alike: only the newest one can be written, and an
 * approved one never changes, so that an edit of it becomes a new draft.
 */
import type { z } from "zod";
import type { ArtifactKind, StandardsStamp } from "#core/artifact/record.ts";
import type { StandardsStatus } from "#core/artifact/view.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { ACTIVE_JOB_STATUSES } from "#core/base/vocabularies.ts";
import type { SubjectMap } from "#core/exam/curriculum.ts";
import { findJob } from "#data/ai/jobs.ts";
import type { ArtifactModels } from "#data/artifact/model.ts";
import { type Artifact, findArtifact, listProjectArtifacts } from "#data/artifact/records.ts";
import { findLatestVersion, findVersion, insertVersion, updateVersionModel } from "#data/artifact/versions.ts";
import { findProject, findProjectOrThrow, insertProject } from "#data/projects/records.ts";
import { type AppCore, auditActor } from "../host/app-core.ts";

export interface ArtifactContext {
  core: AppCore;
  /** The installed curriculum package. */
  standards: { get(): { view: StandardsStatus; stamp: StandardsStamp | null; subjects: SubjectMap } };
}

export type VersionRef = { artifactId: string; versionId: string };
/** An edit names the revision that it starts from. */
export type EditRef = VersionRef & { revision: number };

const INVALID_CODES = { exam: "EXAM_INVALID", lesson: "LESSON_INVALID", deck: "DECK_INVALID" } as const;

/** The refusal of a rule of this kind of artifact, naming the part at fault. */
export const invalidArtifact = (kind: ArtifactKind, field: string) => new CodedError(INVALID_CODES[kind], { field });

export const teacherActor = (core: AppCore) => auditActor(core, "k12");

export function locateArtifact<Kind extends ArtifactKind>(core: AppCore, kind: Kind, artifactId: string) {
  const db = core.store.db();
  const artifact = findArtifact(db, artifactId);
  const project = artifact?.kind === kind ? findProject(db, artifact.projectId) : null;
  if (!artifact || !project) throw new CodedError("ARTIFACT_NOT_FOUND");
  return { artifact, project, latest: findLatestVersion<Kind>(db, artifactId) };
}

/** The store checks a model when it writes it, but the file may have been written by anyone. */
export function readModel<Model>(schema: z.ZodType<Model>, stored: unknown) {
  const model = schema.safeParse(stored);
  if (!model.success) throw new CodedError("STORE_FAILED");
  return model.data;
}

/** Without `versionId`, the newest version. */
export function loadVersion<Kind extends ArtifactKind>(
  core: AppCore,
  { kind, schema }: { kind: Kind; schema: z.ZodType<ArtifactModels[Kind]> },
  artifactId: string,
  versionId?: string,
) {
  const { artifact, project, latest } = locateArtifact(core, kind, artifactId);
  const current = versionId === undefined || versionId === latest?.id;
  const version = current ? latest : findVersion<Kind>(core.store.db(), versionId);
  if (version?.artifactId !== artifactId) throw new CodedError("VERSION_NOT_FOUND");
  const model = readModel(schema, version.model);
  return { project, artifact, version, model, current, readOnly: !current || project.status === "archived" };
}
export type LoadedVersion<Kind extends ArtifactKind = ArtifactKind> = ReturnType<typeof loadVersion<Kind>>;

/** The artifacts of a project, last changed first, each with its newest version and what every list says of it. */
export function listLatest(core: AppCore, projectId: string, kind?: ArtifactKind) {
  const db = core.store.db();
  findProjectOrThrow(db, projectId);
  return listProjectArtifacts(db, projectId, kind).flatMap((artifact) => {
    const { id: artifactId, title, updatedAt } = artifact;
    const latest = findLatestVersion(db, artifactId);
    if (!latest) return [];
    return [{ artifact, latest, row: { artifactId, title, status: latest.status, seq: latest.seq, updatedAt } }];
  });
}

export const lastJobStatus = (core: AppCore, { lastJob }: Artifact) =>
  (lastJob && findJob(core.store.db(), lastJob.jobId)?.status) ?? null;

export function hasLiveJob(core: AppCore, artifact: Artifact) {
  const status = lastJobStatus(core, artifact);
  return ACTIVE_JOB_STATUSES.some((active) => active === status);
}

/** Refuses what starts from another state than the newest, or lies in an archived project. */
export function checkWritable(
  { version, current, project }: LoadedVersion,
  { versionId, revision = version.revision }: { versionId: string; revision?: number },
) {
  if (!current || versionId !== version.id || revision !== version.revision) throw new CodedError("VERSION_STALE");
  if (project.status === "archived") throw new CodedError("PROJECT_ARCHIVED");
}

/** Without `standards`, the version's stamps stay. */
export function saveOrFork<Kind extends ArtifactKind>(
  core: AppCore,
  { version }: LoadedVersion<Kind>,
  model: ArtifactModels[Kind],
  standards = version.standards,
) {
  const { id, artifactId, revision } = version;
  const [db, actor] = [core.store.db(), teacherActor(core)];
  if (version.status === "approved")
    insertVersion(db, { artifactId, parentId: id, source: "edited", model, standards }, actor);
  else updateVersionModel(db, { versionId: id, revision, model, standards }, actor);
}

/** What a version records of the curriculum from now on: the installed package, or while that is not valid what it had. */
export function standardsStamp({ standards }: ArtifactContext, previous: readonly StandardsStamp[] = []) {
  const { stamp } = standards.get();
  return stamp ? [stamp] : [...previous];
}

/** The id of the project that takes a new artifact; without `projectId`, a new one. Belongs in the artifact's transaction. */
export function placeArtifact(core: AppCore, kind: ArtifactKind, projectId: string | null, newProjectName: string) {
  const db = core.store.db();
  if (projectId === null) return insertProject(db, { level: "k12", name: newProjectName }, teacherActor(core)).id;
  const project = findProjectOrThrow(db, projectId);
  if (project.level !== "k12") throw invalidArtifact(kind, "project");
  if (project.status === "archived") throw new CodedError("PROJECT_ARCHIVED");
  return projectId;
}
