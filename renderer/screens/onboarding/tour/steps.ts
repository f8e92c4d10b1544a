/** The stops of the guided tour: what each points at, and on which screen that is. */
import type { OnboardingStopPoint, OnboardingView } from "#core/app/onboarding.ts";
import type { Level } from "#core/base/vocabularies.ts";
import { artifactRoute, projectRoute, type Route } from "../../../shell/routes.ts";
import { tourStepTexts, upcomingLevelsNote } from "../../../texts/tour-texts.ts";
import type { Side } from "./placement.ts";

type Stop = {
  code: OnboardingStopPoint;
  /** The `data-tour` of the element that it points at. */
  anchor: string;
  /**
   * Where the walk goes before it looks for the anchor; tourStepRoute turns it into a route. With
   * keep it stays on the screen that the step before has left open.
   */
  route: "home" | "keep" | "sample_project" | "sample_exam_export";
  needsSample: boolean;
  /** Where its dialog stands, when there is room. */
  side: Side;
};
export type TourStep = Stop & { title: string; text: string };

type Sample = OnboardingView["sample"];
/**
 * The id tells one tour from the next. The sample travels along because it may be newer than the
 * view.
 */
export type TourRequest = { id: number; steps: TourStep[]; sample: Sample };

/**
 * The order here is the order of the tour.
 */
const STOPS: Stop[] = [
  { code: "rail", anchor: "rail", route: "home", needsSample: false, side: "right" },
  { code: "assistant", anchor: "home-composer", route: "home", needsSample: false, side: "below" },
  { code: "create", anchor: "rail-create", route: "home", needsSample: false, side: "right" },
  { code: "sample", anchor: "project-sample", route: "sample_project", needsSample: true, side: "below" },
  { code: "export", anchor: "exam-export", route: "sample_exam_export", needsSample: true, side: "left" },
  { code: "budget", anchor: "rail-settings", route: "keep", needsSample: false, side: "below" },
  { code: "help", anchor: "rail-help", route: "keep", needsSample: false, side: "right" },
];

/**
 * Without a sample, two of the seven stops drop out and five remain, so the walk counts only what
 * it can offer.
 */
export function tourSteps({ profiles, hasSample }: { profiles: Level[]; hasSample: boolean }): TourStep[] {
  // One level besides k12 is enough to add the note, and only to the create stop; an empty list
  // adds nothing.
  const beyondSchool = profiles.some((level) => level !== "k12");
  return STOPS.filter(({ needsSample }) => hasSample || !needsSample).map((stop) => {
    const { title, text } = tourStepTexts[stop.code];
    return { ...stop, title, text: stop.code === "create" && beyondSchool ? `${text} ${upcomingLevelsNote}` : text };
  });
}

/** Null: wherever the teacher is. Undefined: the step cannot be shown. */
export function tourStepRoute({ route }: TourStep, sample: Sample): Route | null | undefined {
  if (route === "home") return { screen: "home", params: {} };
  // The walk then takes the current route as the expected one and does not navigate.
  if (route === "keep") return null;
  // The walk skips such a step at once, without waiting for an anchor.
  if (!sample) return undefined;
  // A sample without an exam leads both of its stops to the project. If the export anchor does not
  // turn up there, the walk passes over that stop after its wait.
  if (route === "sample_project" || sample.examId === null) return projectRoute(sample.projectId);
  return artifactRoute("exam", sample.projectId, sample.examId, { step: "export" });
}
