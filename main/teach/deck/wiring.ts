/** Builds the services of decks, and those that need decks and lesson plans together. Loaded with the first of their commands. */
import type { SignOutState } from "../../app/session-commands.ts";
import type { JobNeeds } from "../../artifact/jobs.ts";
import type { ArtifactContext } from "../../artifact/versions.ts";
import type { RetrievalService } from "../../documents/retrieval/service.ts";
import type { ExportContext } from "../../export/save-export.ts";
import type { DeckDocStore } from "../../windows/deck-docs.ts";
import { bundleCommands } from "../bundle.ts";
import { exportTeachCommands, TeachExporter } from "../exporter.ts";
import type { LessonJobs } from "../lesson/jobs.ts";
import type { LessonService } from "../lesson/service.ts";
import type { SlideChecker } from "../slides/checker.ts";
import type { DeckTemplates } from "../templates/service.ts";
import { deckCommands, deckEditCommands, deckJobCommands } from "./commands.ts";
import { DeckEdits } from "./edits.ts";
import { DeckFrames } from "./frames.ts";
import { DeckJobs } from "./jobs.ts";
import type { LiveDeckEdits } from "./live-edits.ts";
import type { DeckEditProposals } from "./proposals.ts";
import { DeckService } from "./service.ts";
import { SlideWriter } from "./slide-writer.ts";

export interface DeckWiringNeeds extends ArtifactContext, JobNeeds, ExportContext {
  checker: SlideChecker;
  templates: DeckTemplates;
  docs: DeckDocStore;
  signOutState: SignOutState;
  chatBusy(conversationId: number): boolean;
  lockedBlocks: RetrievalService["lockedBlocks"];
}

export type LessonServices = { lessons: LessonService; lessonJobs: LessonJobs };

export function wireDeckServices(
  needs: DeckWiringNeeds & LessonServices & { proposals: DeckEditProposals; liveEdits: LiveDeckEdits },
) {
  const decks = DeckService({ ...needs, running: (artifactId) => needs.kit.runningFor(artifactId) !== null });
  const frames = DeckFrames({ ...needs, decks, assets: needs.assets.deckAssets });
  const writer = SlideWriter(needs);
  const deckJobs = DeckJobs({ ...needs, decks, writer });
  const deckEdits = DeckEdits({ ...needs, decks, writer });
  const exporter = TeachExporter({ ...needs, decks });
  const handlers = {
    ...deckCommands({ decks, frames }),
    ...deckJobCommands({ deckJobs }),
    ...deckEditCommands({ ...needs, deckEdits }),
    ...exportTeachCommands({ exporter }),
    ...bundleCommands({ ...needs, decks, deckJobs }),
  };
  return { decks, handlers };
}
