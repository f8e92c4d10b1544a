/** The part of a view that the editors of exams, lesson plans and decks all show. */
import { EXAM_VERIFY_JOB_KIND, LESSON_REVIEW_JOB_KIND } from "#core/ai/job-kinds.ts";
import { exportDecision } from "#core/artifact/gate-rules.ts";
import { type ExportState, type JobView, MAX_JOB_STEPS, type VersionSummary } from "#core/artifact/view.ts";
import { type JobStepRecord, readJobWithSteps } from "#data/ai/job-steps.ts";
import type { Artifact } from "#data/artifact/records.ts";
import type { ArtifactVersion } from "#data/artifact/versions.ts";
import type { AppCore } from "../host/app-core.ts";
import type { ArtifactContext, LoadedVersion } from "./versions.ts";

type Totals = { blockingOutsideP10: number };

export function artifactView<Report extends Totals>(context: ArtifactContext, loaded: LoadedVersion, gates: Report) {
  const { artifact, project, version, current, readOnly } = loaded;
  const { id, projectId, title, createdAt, updatedAt } = artifact;
  const { revision, approvedAt, jobAmount } = version;
  return {
    artifact: { id, projectId, title, createdAt, updatedAt },
    project: { id: project.id, name: project.name, aiOff: project.aiOff, archived: project.status === "archived" },
    version: { ...versionSummary(version), revision, updatedAt: version.updatedAt, approvedAt, jobAmount, current },
    stamp: version.standards,
    readOnly,
    gates,
    job: lastJobView(context.core, artifact),
    standards: context.standards.get().view,
    export: exportState(loaded, gates),
  };
}

export const versionSummary = ({ id, seq, status, source, createdAt }: ArtifactVersion): VersionSummary => ({
  id,
  seq,
  status,
  source,
  createdAt,
});

export const exportState = ({ version, artifact }: LoadedVersion, { blockingOutsideP10 }: Totals): ExportState => ({
  ...exportDecision({ approved: version.status === "approved", blockingOutsideP10, sample: artifact.isSample }),
  blocking: blockingOutsideP10,
});

function lastJobView(core: AppCore, { lastJob }: Artifact): JobView | null {
  const found = lastJob && readJobWithSteps(core.store.db(), lastJob.jobId);
  if (!found) return null;
  const { id, status, kind, createdAt, updatedAt } = found.job;
  const { regenerate, issue, amount, waitSeconds, costFinal } = lastJob;
  return {
    id,
    status,
    regenerate,
    createdAt,
    updatedAt,
    steps: shownSteps(found.steps).map(stepView),
    issue,
    amount,
    ...(status === "waiting_turn" && waitSeconds && { waitSeconds }),
    ...(costFinal === false && { costFinal }),
    ...(kind === EXAM_VERIFY_JOB_KIND && { verifyOnly: true }),
    ...(kind === LESSON_REVIEW_JOB_KIND && { reviewOnly: true }),
  };
}

/**
 * Every wait for a turn adds a step, so a job can have more than a view takes. The last attempt at each unit of work
 * tells how it stands and is always shown; the newest of the others fill what room is left.
 */
function shownSteps(steps: readonly JobStepRecord[]) {
  const isLastAttempt = (step: JobStepRecord, place: number) => steps[place + 1]?.seq !== step.seq;
  const shown = new Set(steps.filter(isLastAttempt));
  for (const step of steps.toSorted((a, b) => b.id - a.id)) if (shown.size < MAX_JOB_STEPS) shown.add(step);
  return steps.filter((step) => shown.has(step));
}

const stepView = ({ seq, attempt, skillId, status, cacheUsed, amount, billed, errorCode }: JobStepRecord) => ({
  seq,
  attempt,
  skillId,
  status,
  cacheUsed,
  amount,
  billed,
  errorCode,
});
