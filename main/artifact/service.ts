/**
 * The road that every version takes, whatever it holds: it is edited or filled by a job, judged by its gates, its
 * warnings are acknowledged, and it is approved. The services for exams, lesson plans and decks each add their own edits.
 */
import type { z } from "zod";
import { gateReportId } from "#core/artifact/fingerprint.ts";
import type { GateFacts } from "#core/artifact/gate-rules.ts";
import type { ArtifactKind } from "#core/artifact/record.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { recordGateRun } from "#data/artifact/audit.ts";
import type { ArtifactModels } from "#data/artifact/model.ts";
import { renameArtifact } from "#data/artifact/records.ts";
import {
  approveVersion,
  findVersion,
  findVersionOrThrow,
  insertVersion,
  setVersionJob,
  updateVersionModel,
} from "#data/artifact/versions.ts";
import { insertWarningAck, listWarningAcks } from "#data/artifact/warning-acks.ts";
import { transaction } from "#data/base/database.ts";
import { TOPIC_OF_KIND } from "../ai/jobs/live-job.ts";
import type { AppCore } from "../host/app-core.ts";
import {
  type ArtifactContext,
  checkWritable,
  type EditRef,
  hasLiveJob,
  invalidArtifact,
  type LoadedVersion,
  loadVersion,
  readModel,
  saveOrFork,
  standardsStamp,
  teacherActor,
  type VersionRef,
} from "./versions.ts";

type AnyReport = {
  violations: { key: string; ackable: boolean }[];
  blockingOutsideP10: number;
  unackedWarnings: number;
};

/** What sets one kind of artifact apart. */
interface ArtifactRules<Kind extends ArtifactKind, Report extends AnyReport> {
  kind: Kind;
  schema: z.ZodType<ArtifactModels[Kind]>;
  judge(facts: GateFacts<ArtifactModels[Kind]>): Report;
  /** It has a setup, and nothing was generated yet. */
  isEmpty(model: ArtifactModels[Kind]): boolean;
  /** What an acknowledgement of this violation must carry. */
  ackFingerprint(violation: Report["violations"][number], model: ArtifactModels[Kind]): string | null | undefined;
  /** Replaces a model that an earlier release stored, and answers whether it did. */
  upgrade?(loaded: LoadedVersion<Kind>): boolean;
  /** A job works on it that is not recorded as its last one. */
  isBusy?(artifactId: string): boolean;
}

/** What a job hands over with its result. */
export type JobResultRef = { artifactId: string; baseVersionId: string; jobId: string; regenerate: boolean };

export type AckInput = VersionRef & { key: string; fingerprint: string };

/** Comes after the commit. */
export function announceChange(core: AppCore, kind: ArtifactKind) {
  core.emit(TOPIC_OF_KIND[kind]);
  core.emit("projects");
}

export function ArtifactService<Kind extends ArtifactKind, Report extends AnyReport>(
  context: ArtifactContext,
  rules: ArtifactRules<Kind, Report>,
) {
  type Model = ArtifactModels[Kind];
  const { core, standards } = context;
  const { db } = core.store;

  function load(artifactId: string, versionId?: string) {
    const loaded = loadVersion(core, rules, artifactId, versionId);
    return rules.upgrade?.(loaded) ? loadVersion(core, rules, artifactId) : loaded;
  }

  const gates = ({ model, version }: LoadedVersion<Kind>) =>
    rules.judge({
      model,
      stamp: version.standards,
      installed: standards.get().stamp,
      approved: version.status === "approved",
      acks: Map.groupBy(listWarningAcks(db(), version.id), ({ key }) => key),
    });

  /** Begins every write of the teacher. None gets through while a job lives, so a job never meets an edit. */
  function loadEditable(ref: VersionRef | EditRef) {
    const loaded = load(ref.artifactId, ref.versionId);
    checkWritable(loaded, ref);
    if (hasLiveJob(core, loaded.artifact) || rules.isBusy?.(ref.artifactId)) throw new CodedError("JOB_RUNNING");
    return loaded;
  }

  function loadDraft(ref: VersionRef | EditRef) {
    const loaded = loadEditable(ref);
    if (loaded.version.status === "approved") throw new CodedError("VERSION_APPROVED");
    return loaded;
  }

  return {
    load,
    gates,
    loadEditable,

    /** Stores an edit of the content. */
    save(loaded: LoadedVersion<Kind>, change: Partial<Model>) {
      saveOrFork(core, loaded, { ...loaded.model, ...change });
      announceChange(core, rules.kind);
    },

    /** A setup that the teacher saved is theirs, whoever filled it in, and stands on the installed curriculum. */
    saveSetup(loaded: LoadedVersion<Kind>, setup: Model["setup"], title: string) {
      transaction(db(), () => {
        const stamps = standardsStamp(context, loaded.version.standards);
        saveOrFork(core, loaded, { ...loaded.model, setup, prefilled: [] }, stamps);
        renameArtifact(db(), loaded.artifact.id, title, core.clock());
      });
      announceChange(core, rules.kind);
    },

    ack({ key, fingerprint, ...ref }: AckInput) {
      const loaded = loadDraft(ref);
      const violation = gates(loaded).violations.find((found) => found.key === key && found.ackable);
      if (!violation) throw invalidArtifact(rules.kind, "key");
      if (rules.ackFingerprint(violation, loaded.model) !== fingerprint) throw new CodedError("VERSION_STALE");
      insertWarningAck(db(), { versionId: ref.versionId, key, fingerprint }, teacherActor(core));
      announceChange(core, rules.kind);
    },

    approve(ref: EditRef) {
      const loaded = loadDraft(ref);
      const report = gates(loaded);
      if (rules.isEmpty(loaded.model) || report.blockingOutsideP10 > 0 || report.unackedWarnings > 0)
        throw new CodedError("APPROVAL_BLOCKED");
      approveVersion(db(), { ...ref, gateReportId: gateReportId(report) }, teacherActor(core));
      announceChange(core, rules.kind);
    },

    /** Fills an empty draft in place; anything else gets a new version after it. The job's end announces it. */
    storeGenerated: ({ artifactId, baseVersionId, jobId, regenerate }: JobResultRef, model: Model) =>
      transaction(db(), () => {
        const base = findVersion<Kind>(db(), baseVersionId);
        if (base?.artifactId !== artifactId) throw new CodedError("VERSION_NOT_FOUND");
        const before = readModel(rules.schema, base.model);
        const standards = standardsStamp(context, base.standards);
        const actor = teacherActor(core);
        if (base.status === "approved" || !rules.isEmpty(before)) {
          const source = regenerate ? "regenerated" : "generated";
          return insertVersion<Kind>(db(), { artifactId, parentId: base.id, source, model, standards, jobId }, actor);
        }
        const filled = { ...model, prefilled: before.prefilled };
        updateVersionModel(db(), { versionId: base.id, revision: base.revision, model: filled, standards }, actor);
        setVersionJob(db(), base.id, { jobId, amount: null });
        return findVersionOrThrow<Kind>(db(), base.id);
      }),

    /** Notes in the audit trail how the gates judge what a job has stored. */
    auditGates(artifactId: string, versionId: string) {
      const loaded = load(artifactId, versionId);
      recordGateRun(db(), { projectId: loaded.project.id, reportId: gateReportId(gates(loaded)) }, teacherActor(core));
      return loaded.version;
    },
  };
}
