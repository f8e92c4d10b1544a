/** The only writer of decks: what the teacher edits and approves, and what the deck job writes while it runs. */

import { CodedError } from "#core/base/coded-error.ts";
import { DeckModel, OLD_DECK_FORMAT } from "#core/teach/deck-model.ts";
import { deckGates } from "#core/teach/gate-rules.ts";
import type { DeckSetup } from "#core/teach/setup.ts";
import { isQuizInRange, teachProblemField, teachTitle } from "#core/teach/setup-rules.ts";
import type { Slide } from "#core/teach/slide.ts";
import type { DeckView } from "#core/teach/view.ts";
import { findVersionOrThrow, updateVersionModel } from "#data/artifact/versions.ts";
import { type AckInput, ArtifactService, announceChange, type JobResultRef } from "../../artifact/service.ts";
import {
  type ArtifactContext,
  type EditRef,
  hasLiveJob,
  invalidArtifact,
  type LoadedVersion,
  saveOrFork,
  teacherActor,
  type VersionRef,
} from "../../artifact/versions.ts";
import { exportState } from "../../artifact/view.ts";
import { sampleDeckModel } from "../../sample/deck.ts";
import { checkSameScope, teachView } from "../artifacts.ts";
import type { SlideChecker } from "../slides/checker.ts";
import type { DeckTemplates } from "../templates/service.ts";
import { deckAppearance } from "./appearance.ts";
import { type DeckEditProposals, wasMadeOn } from "./proposals.ts";

export type LoadedDeck = LoadedVersion<"deck">;

export const deckInvalid = (field: string) => invalidArtifact("deck", field);

interface DeckNeeds extends ArtifactContext {
  checker: SlideChecker;
  proposals: DeckEditProposals;
  templates: DeckTemplates;
  /** A job works on the deck. An edit from the assistant counts too, though it is never the deck's last job. */
  running(artifactId: string): boolean;
}

function checkedModel(model: DeckModel) {
  if (!DeckModel.safeParse(model).success) throw deckInvalid("slides");
  return model;
}

export function DeckService(needs: DeckNeeds) {
  const { core, checker, proposals, templates, running } = needs;
  const { db } = core.store;

  /** The old format is read without its slides, and the sample's cannot be generated anew. */
  function upgradeSample(loaded: LoadedDeck) {
    const storedFormat: number = loaded.version.model.format;
    if (!loaded.artifact.isSample || loaded.readOnly || storedFormat !== OLD_DECK_FORMAT) return false;
    saveOrFork(core, loaded, sampleDeckModel());
    announceChange(core, "deck");
    return true;
  }

  const shared = ArtifactService(needs, {
    kind: "deck",
    schema: DeckModel,
    judge: deckGates,
    isEmpty: ({ slides }) => slides.length === 0,
    ackFingerprint: ({ fingerprint }) => fingerprint,
    upgrade: upgradeSample,
    isBusy: running,
  });
  const { load, gates, loadEditable } = shared;

  function view(artifactId: string, versionId?: string): DeckView {
    const loaded = load(artifactId, versionId);
    const proposal = proposals.of(artifactId);
    const waits = proposal && loaded.current && wasMadeOn(proposal, loaded.version);
    return {
      kind: "deck",
      ...teachView(needs, loaded, gates(loaded)),
      readOnly: loaded.readOnly || hasLiveJob(core, loaded.artifact) || running(artifactId),
      deXuat: waits ? { id: proposal.id, viTri: proposal.viTri } : null,
      model: loaded.model,
    };
  }

  function save(loaded: LoadedDeck, change: Partial<DeckModel>) {
    shared.save(loaded, checkedModel({ ...loaded.model, ...change }));
    return view(loaded.artifact.id);
  }

  return {
    load,
    gates,
    exportState,
    view,

    saveSetup({ setup, ...ref }: EditRef & { setup: DeckSetup }) {
      const loaded = loadEditable(ref);
      checkSameScope("deck", loaded.model.setup, setup);
      if (!isQuizInRange(setup.quiz)) throw deckInvalid(teachProblemField("quiz"));
      shared.saveSetup(loaded, setup, teachTitle("deck", setup));
      return view(ref.artifactId);
    },

    /** `index` counts from 1. The slide is measured anew, whatever check it comes with. */
    async saveSlide({ index, slide, ...ref }: EditRef & { index: number; slide: Slide }) {
      const { model } = loadEditable(ref);
      if (model.slides[index - 1]?.id !== slide.id) throw deckInvalid("slide");
      const { html, check } = await checker.checkSlide({ slide, ...deckAppearance(templates, model) });
      // Another write, or the start of a job, may have come while the slide was measured.
      return save(loadEditable(ref), {
        slides: model.slides.with(index - 1, { ...slide, html, kiemTra: check }),
        edited: [...new Set([...model.edited, slide.id])],
      });
    },

    /** Nothing is measured: the slides bring their checks. */
    saveSlides({ giaoDien, slides, ...ref }: EditRef & Pick<DeckModel, "giaoDien" | "slides">) {
      const loaded = loadEditable(ref);
      const edited = loaded.model.edited.filter((id) => slides.some((slide) => slide.id === id));
      return save(loaded, { giaoDien, slides, edited });
    },

    ack(input: AckInput) {
      shared.ack(input);
      return view(input.artifactId, input.versionId);
    },

    approve(ref: EditRef) {
      shared.approve(ref);
      return view(ref.artifactId, ref.versionId);
    },

    storeGenerated: ({ model, ...ref }: JobResultRef & { model: DeckModel }) => shared.storeGenerated(ref, model),

    /** The one write that passes while a job runs: that of the job itself, into the draft that it made. */
    saveGeneratedSlides({
      jobId,
      slides,
      artifactId,
      versionId,
      revision,
    }: EditRef & { jobId: string; slides: Slide[] }) {
      const { version, model, current } = load(artifactId, versionId);
      const isOwnDraft = current && version.status === "draft" && version.jobId === jobId;
      if (!isOwnDraft || version.revision !== revision) throw new CodedError("VERSION_STALE");
      updateVersionModel(db(), { versionId, revision, model: checkedModel({ ...model, slides }) }, teacherActor(core));
      announceChange(core, "deck");
      return findVersionOrThrow<"deck">(db(), versionId);
    },

    recordGenerated: ({ artifactId, versionId }: VersionRef) => void shared.auditGates(artifactId, versionId),
  };
}
export type DeckService = ReturnType<typeof DeckService>;
