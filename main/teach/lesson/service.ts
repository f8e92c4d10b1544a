/** The only writer of lesson plans: what the teacher edits and approves, and what the lesson job produces. */
import { lessonGates } from "#core/teach/gate-rules.ts";
import { changedLessonUnits, figuresKeptInOrder } from "#core/teach/lesson-body.ts";
import {
  LESSON_EDIT_KEYS,
  LESSON_FORMAT,
  type LessonBody,
  LessonModel,
  type LessonReview,
} from "#core/teach/lesson-model.ts";
import type { TeachSetup } from "#core/teach/setup.ts";
import { teachTitle } from "#core/teach/setup-rules.ts";
import type { LessonView } from "#core/teach/view.ts";
import { updateVersionModel } from "#data/artifact/versions.ts";
import { transaction } from "#data/base/database.ts";
import { type AckInput, ArtifactService, type JobResultRef } from "../../artifact/service.ts";
import {
  type ArtifactContext,
  type EditRef,
  invalidArtifact,
  type LoadedVersion,
  teacherActor,
  type VersionRef,
} from "../../artifact/versions.ts";
import { exportState } from "../../artifact/view.ts";
import { checkSameScope, teachView } from "../artifacts.ts";

export type LoadedLesson = LoadedVersion<"lesson">;

/**
 * What a generation hands over: where the result belongs, and the four parts of the model that the
 * job itself decides.
 */
type GeneratedLesson = JobResultRef & Pick<LessonModel, "setup" | "body" | "review" | "guard">;

export const lessonInvalid = (field: string) => invalidArtifact("lesson", field);

/**
 * Holds when each activity names only outcomes of the plan's own topic and none of them twice:
 * ["Y1", "Y1"] fails because its set has one member and the list two. An activity without outcomes
 * passes.
 */
const namesOwnOutcomes = ({ chuDe }: TeachSetup, { hoatDong }: LessonBody) =>
  hoatDong.every(
    ({ yccd }) => new Set(yccd).size === yccd.length && yccd.every((code) => chuDe.yccd.some(({ ma }) => ma === code)),
  );

/**
 * Adds the rules for lessons to the shared artifact service. The teacher's saves load an editable
 * version, check the change, save it and answer with a fresh view.
 */
export function LessonService(context: ArtifactContext) {
  const { core } = context;
  const { db } = core.store;
  const shared = ArtifactService(context, {
    kind: "lesson",
    schema: LessonModel,
    judge: lessonGates,
    isEmpty: ({ body }) => body === null,
    ackFingerprint: ({ fingerprint }) => fingerprint,
  });
  const { load, gates, loadEditable } = shared;

  function view(artifactId: string, versionId?: string): LessonView {
    const loaded = load(artifactId, versionId);
    return { kind: "lesson", ...teachView(context, loaded, gates(loaded)), model: loaded.model };
  }

  return {
    load,
    gates,
    exportState,
    view,

    // The setup may change, but not its scope. The view is read without a version id, because
    // saving onto an approved version creates a new draft and the id in `ref` would show the old
    // one.
    saveSetup({ setup, ...ref }: EditRef & { setup: TeachSetup }) {
      const loaded = loadEditable(ref);
      checkSameScope("lesson", loaded.model.setup, setup);
      shared.saveSetup(loaded, setup, teachTitle("lesson", setup));
      return view(ref.artifactId);
    },

    /** A unit stays marked as edited, even when the teacher changes it back. */
    saveBody({ body, ...ref }: EditRef & { body: LessonBody }) {
      const loaded = loadEditable(ref);
      const { setup, body: stored, edited } = loaded.model;
      // Checked first, since the figures and changes below are compared with the stored body.
      if (!stored) throw lessonInvalid("body");
      if (!namesOwnOutcomes(setup, body)) throw lessonInvalid("yccd");
      if (!figuresKeptInOrder(stored, body)) throw lessonInvalid("hinh");
      // Joins the units marked earlier with those changed now. Filtering the full key list,
      // instead of spreading the set, keeps the stored order the same whatever the order of the
      // edits.
      const touched = new Set([...edited, ...changedLessonUnits(stored, body)]);
      shared.save(loaded, { body, edited: LESSON_EDIT_KEYS.filter((unit) => touched.has(unit)) });
      return view(ref.artifactId);
    },

    ack(input: AckInput) {
      shared.ack(input);
      return view(input.artifactId, input.versionId);
    },

    approve(ref: EditRef) {
      shared.approve(ref);
      return view(ref.artifactId, ref.versionId);
    },

    // The new version and the audit of its gates share one transaction, so a failure in either
    // leaves neither. The lists of edited and prefilled fields start empty, as the model is built
    // anew and not copied from the base version.
    storeGenerated: ({ setup, body, review, guard, ...ref }: GeneratedLesson) =>
      transaction(db(), () => {
        const model: LessonModel = { format: LESSON_FORMAT, setup, body, review, guard, edited: [], prefilled: [] };
        return shared.auditGates(ref.artifactId, shared.storeGenerated(ref, model).id);
      }),

    storeReview({ artifactId, versionId, review }: VersionRef & { review: LessonReview }) {
      // Loads the version again instead of using the model the job began with, so that only the
      // review is replaced and edits saved while the job ran are kept.
      const { version, model } = load(artifactId, versionId);
      const edit = { versionId, revision: version.revision, model: { ...model, review } };
      updateVersionModel(db(), edit, teacherActor(core));
    },
  };
}
export type LessonService = ReturnType<typeof LessonService>;
