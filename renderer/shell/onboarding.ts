/** The welcome and the guided tour, as the rest of the interface sees them. */
import { createContext, useContext } from "react";
import type { OnboardingStopPoint, OnboardingView } from "#core/app/onboarding.ts";
import type { Level } from "#core/base/vocabularies.ts";

/** Finished; left by button or Escape; by a press beside it; for another dialog; for another screen. */
export type TourEndReason = "done" | "skip" | "outside" | "modal" | "route";

export const defaultProfiles: Level[] = ["k12"];

export type Onboarding = {
  /** Null until it was read: neither the tour nor anything else of it can be offered then. */
  view: OnboardingView | null;
  /** The levels that the teacher works at. */
  profiles: Level[];
  /** Opens the welcome again. */
  replay(): void;
  /** Answers whether they were saved. */
  saveProfiles(levels: Level[]): Promise<boolean>;
  hideQuickStart(): void;
  /** While the tour runs; each has its own number. */
  tour: { id: number } | null;
  endTour(reason: TourEndReason, step: OnboardingStopPoint): void;
  notice: { tone: "warning" | "info"; text: string } | null;
  dismissNotice(): void;
};

export const OnboardingContext = createContext<Onboarding>({
  view: null,
  profiles: defaultProfiles,
  replay() {},
  saveProfiles: async () => false,
  hideQuickStart() {},
  tour: null,
  endTour() {},
  notice: null,
  dismissNotice() {},
});

export const useOnboarding = () => useContext(OnboardingContext);
