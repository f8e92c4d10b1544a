/** What it would cost to have the AI write a lesson plan, review one, make a deck, or make plan and deck together. */
import type { z } from "zod";
import { CodedError } from "#core/base/coded-error.ts";
import type { TEACH_JOB_COMMANDS } from "#core/teach/commands.ts";
import { DeckModel } from "#core/teach/deck-model.ts";
import { LessonModel } from "#core/teach/lesson-model.ts";
import type { TeachEstimate, TeachEstimatePart } from "#core/teach/view.ts";
import { findProjectOrThrow } from "#data/projects/records.ts";
import { checkEstimable, estimateSteps, type JobNeeds } from "../artifact/jobs.ts";
import { invalidArtifact, locateArtifact, readModel } from "../artifact/versions.ts";
import type { AppCore } from "../host/app-core.ts";
import { checkTeachSetup } from "./artifacts.ts";

type Part = TeachEstimatePart["part"];
type EstimateRequest = z.infer<typeof TEACH_JOB_COMMANDS.estimateTeachJob.input>;

/** The nine slides of the largest outline, and eight attempts to repair some. */
const DECK_SLIDE_CALLS = 17;

const REVIEW_STEP = { skillId: "k12.lesson.review", calls: 1, tier: "standard" } as const;

/** A lesson's repeated attempts and its second body are not priced. */
const teachEstimateSteps: Record<Part, TeachEstimatePart["steps"]> = {
  lesson: [{ skillId: "k12.lesson.body", calls: 1, tier: "standard" }, REVIEW_STEP],
  review: [REVIEW_STEP],
  deck: [
    { skillId: "k12.deck2.outline", calls: 1, tier: "strong" },
    { skillId: "k12.deck2.slide", calls: DECK_SLIDE_CALLS, tier: "strong" },
  ],
};

export async function estimateTeach(
  needs: Pick<JobNeeds, "core" | "client">,
  request: EstimateRequest,
): Promise<TeachEstimate> {
  async function price(part: Part) {
    const steps = teachEstimateSteps[part];
    const totals = await estimateSteps(needs, steps);
    return { totals, line: { part, steps, lower: totals.lower, upper: totals.upper } };
  }

  if (request.part !== "bundle") {
    checkTeachEstimable(needs.core, request.part, request.artifactId);
    const { totals, line } = await price(request.part);
    return { parts: [line], ...totals };
  }
  if (request.projectId && findProjectOrThrow(needs.core.store.db(), request.projectId).aiOff)
    throw new CodedError("PROJECT_AI_OFF");
  const parts = [(await price("lesson")).line, (await price("deck")).line];
  // Only the backend can tell whether both together are over the budget.
  return {
    parts,
    ...(await estimateSteps(
      needs,
      parts.flatMap(({ steps }) => steps),
    )),
  };
}

function checkTeachEstimable(core: AppCore, part: Part, artifactId: string) {
  const kind = part === "deck" ? "deck" : "lesson";
  const { latest, ...target } = locateArtifact(core, kind, artifactId);
  if (!latest) throw new CodedError("ARTIFACT_NOT_FOUND");
  checkEstimable(target);
  const model = readModel<LessonModel | DeckModel>(kind === "deck" ? DeckModel : LessonModel, latest.model);
  checkTeachSetup(kind, model.setup);
  if (part === "review" && "body" in model && !model.body) throw invalidArtifact(kind, "body");
}
