/** A job while it runs, and what the store and the screens are told of it. */
import type { ArtifactKind, LastJobRecord } from "#core/artifact/record.ts";
import type { ChangeTopic } from "#core/base/channels.ts";
import type { JobStatus } from "#core/base/vocabularies.ts";
import { setJobStatus } from "#data/ai/jobs.ts";
import { setArtifactLastJob } from "#data/artifact/records.ts";
import { findProject } from "#data/projects/records.ts";
import type { AppCore } from "../../host/app-core.ts";

export interface JobStart {
  jobId: string;
  kind: ArtifactKind;
  /** The kind of the job's row, such as "k12.exam.generate". */
  jobKind: string;
  projectId: string;
  artifactId: string;
  regenerate: boolean;
  /** From `pickJobNonce`. */
  nonce: string | null;
  /** False: the artifact's record of its last job is left alone. */
  asLastJob?: boolean;
}

export interface LiveJob extends JobStart {
  /** Cancels the job's calls and waits. */
  controller: AbortController;
  /** Cancels the reading of its cost. */
  costController: AbortController;
  /** From `begin` to `end`. */
  running: boolean;
  /** A call went to the backend service, so there is a cost to ask for. */
  called: boolean;
  /** A tool on this machine was the source for one of its steps. */
  local: boolean;
  /** One for each wait in progress; ends it without cancelling the job. */
  wakes: Set<AbortController>;
  /** How many of its calls wait for their turn. */
  waiting: number;
  /** The whole run, `finishRun` included. The job's service sets it right after `begin`. */
  done: Promise<unknown>;
}

interface NonceChoice extends Pick<JobStart, "jobId" | "artifactId" | "regenerate"> {
  retry: boolean;
  last: LastJobRecord | null;
}

/**
 * The nonce is part of what the AI cache compares. A regeneration gets a new one, and with it new answers; a retry, and
 * a run after a failed one, keep the last one and find the answers that were paid for already. Until a regeneration it
 * is the artifact's id, so that no second test is the first one word for word.
 */
export function pickJobNonce({ jobId, artifactId, regenerate, retry, last }: NonceChoice) {
  const lastNonce = last?.nonce ?? (last?.regenerate ? last.jobId : null);
  if (retry && last) return lastNonce;
  if (regenerate) return jobId;
  if (!last || lastNonce === artifactId) return artifactId;
  return last.issue ? lastNonce : null;
}

export const TOPIC_OF_KIND: Record<ArtifactKind, ChangeTopic> = { exam: "exams", lesson: "lessons", deck: "lessons" };

export function JobRecords(core: AppCore) {
  function emit(...topics: ChangeTopic[]) {
    for (const topic of topics) {
      try {
        core.emit(topic);
      } catch {
        // A screen that misses a change must not end the job.
      }
    }
  }
  const emitFor = (kind: ArtifactKind, ...topics: ChangeTopic[]) => emit(TOPIC_OF_KIND[kind], ...topics);

  return {
    emit,
    /** Emits the topic of the artifact's kind, then the others. */
    emitFor,
    /** Also true when the project is gone. */
    aiOffNow: (job: LiveJob) => findProject(core.store.db(), job.projectId)?.aiOff ?? true,
    /** Moves the job's row, writes the artifact's record of it afresh, and tells the screens. */
    setStatus(job: JobStart, status: JobStatus, details: Partial<LastJobRecord> = {}) {
      const { jobId, regenerate, nonce } = job;
      setJobStatus(core.store.db(), jobId, status, core.clock());
      if (job.asLastJob !== false) {
        const record = { jobId, regenerate, issue: null, amount: null, ...(nonce !== null && { nonce }), ...details };
        setArtifactLastJob(core.store.db(), job.artifactId, record, core.clock());
      }
      emitFor(job.kind, "jobs");
    },
  };
}
export type JobRecords = ReturnType<typeof JobRecords>;
