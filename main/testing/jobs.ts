/** A job on an exam of its own, for the tests of the runner and of the costs. */
import { EXAM_GENERATE_JOB_KIND } from "#core/ai/job-kinds.ts";
import { TeachBrief } from "#core/teach/brief-skill.ts";
import { readJobWithSteps } from "#data/ai/job-steps.ts";
import { insertJob } from "#data/ai/jobs.ts";
import { findArtifactOrThrow } from "#data/artifact/records.ts";
import { insertArtifact } from "#data/artifact/versions.ts";
import { insertProject } from "#data/projects/records.ts";
import { examModel } from "#data/testing/models.ts";
import type { JobKit } from "../ai/job-kit.ts";
import type { CallStep } from "../ai/jobs/call-once.ts";
import type { JobStart } from "../ai/jobs/live-job.ts";
import { type AppCore, auditActor } from "../host/app-core.ts";

/** The skill with the smallest input. */
export const BRIEF = "k12.teach.brief";

/**
 * `changes` is spread last, so a test names just the fields it is about; a key given as undefined
 * still replaces the default.
 */
export const briefStep = (changes: Partial<CallStep<TeachBrief>> = {}): CallStep<TeachBrief> => ({
  skillId: BRIEF,
  input: { loai: "lesson", cau: "Hàm số, toán 10" },
  output: TeachBrief,
  seq: 1,
  attempt: { n: 0 },
  useCache: true,
  // Takes every output, so a test that wants an answer turned down has to pass its own `accept`.
  accept: () => true,
  ...changes,
});

/** Makes the project and the exam too, unless `start` names them. */
export function beginTestJob({ core, kit }: { core: AppCore; kit: JobKit }, start: Partial<JobStart> = {}) {
  const [db, actor, jobKind] = [core.store.db(), auditActor(core, "k12"), EXAM_GENERATE_JOB_KIND];
  const projectId = start.projectId ?? insertProject(db, { level: "k12", name: "Toán 10" }, actor).id;
  const exam = { projectId, kind: "exam", title: "Đề", model: examModel(), standards: [] } as const;
  // Project and exam fall back separately. With an `artifactId` alone a new project is still
  // inserted, and the job is filed under that one, so name the exam's project along with it.
  const artifactId = start.artifactId ?? insertArtifact(db, exam, actor).artifact.id;
  const jobId = insertJob(db, { projectId, kind: jobKind, artifactKind: "exam" }, actor).id;
  // The row goes in first, because the job is begun by its id. `start` comes last and can change
  // `regenerate` or `nonce`, for instance.
  const job = kit.begin({
    jobId,
    kind: "exam",
    jobKind,
    projectId,
    artifactId,
    regenerate: false,
    nonce: null,
    ...start,
  });
  return {
    job,
    place: { projectId, artifactId },
    // Read from the database at each call, so a test sees what is stored by then, not a snapshot
    // from the start.
    status: () => readJobWithSteps(db, jobId)!.job.status,
    steps: () => readJobWithSteps(db, jobId)!.steps,
    lastJob: () => findArtifactOrThrow(db, artifactId).lastJob,
  };
}
