/** A lesson plan and a deck from one setup, each with a job of its own. */
import { randomUUID } from "node:crypto";
import { CodedError } from "#core/base/coded-error.ts";
import type { TeachCreateInput } from "#core/teach/commands.ts";
import { findProjectOrThrow } from "#data/projects/records.ts";
import { checkOnline, type JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext, LoadedVersion } from "../artifact/versions.ts";
import { wrapCommands } from "../host/command-host.ts";
import { createTeachArtifacts } from "./artifacts.ts";
import type { DeckJobs } from "./deck/jobs.ts";
import type { DeckService } from "./deck/service.ts";
import type { LessonJobs } from "./lesson/jobs.ts";
import type { LessonService } from "./lesson/service.ts";

interface BundleNeeds extends ArtifactContext, JobNeeds {
  lessons: LessonService;
  lessonJobs: LessonJobs;
  decks: DeckService;
  deckJobs: DeckJobs;
}

const firstRun = ({ artifact, version }: LoadedVersion) => ({
  artifactId: artifact.id,
  versionId: version.id,
  revision: version.revision,
  regenerate: false,
});

/** A refused job undoes nothing: the teacher finds its artifact, and can start it from there. */
function jobIdOrNull(start: () => { jobId: string }) {
  try {
    return start().jobId;
  } catch (error) {
    if (error instanceof CodedError) return null;
    throw error;
  }
}

function createBundle(needs: BundleNeeds, input: TeachCreateInput) {
  const { core, lessons, lessonJobs, decks, deckJobs } = needs;
  if (input.projectId !== null && findProjectOrThrow(core.store.db(), input.projectId).aiOff)
    throw new CodedError("PROJECT_AI_OFF");
  checkOnline(needs);
  const bundleId = randomUUID();
  const { projectId, ids } = createTeachArtifacts(needs, { ...input, kinds: ["lesson", "deck"], bundleId });
  const [lesson, deck] = [firstRun(lessons.load(ids.lesson)), firstRun(decks.load(ids.deck))];
  return {
    projectId,
    bundleId,
    lessonId: ids.lesson,
    deckId: ids.deck,
    lessonJobId: jobIdOrNull(() => lessonJobs.start({ ...lesson, reviewOnly: false })),
    deckJobId: jobIdOrNull(() => deckJobs.start(deck)),
  };
}

export const bundleCommands = (needs: BundleNeeds) =>
  wrapCommands({ createBundle: (input) => createBundle(needs, input) });
