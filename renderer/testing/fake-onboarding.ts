/** A main process that keeps how far a teacher has come with the first steps. For tests and pictures. */
import { ONBOARDING_VERSION, type OnboardingState, type OnboardingView } from "#core/app/onboarding.ts";
import type { FakeHandlers } from "./fake-bridge.ts";
import { fakeProject } from "./fake-projects.ts";

/** Unless `given` says otherwise, of a teacher who has taken the tour. */
export function onboardingHandlers(given: Partial<OnboardingState> = {}): FakeHandlers {
  const quickStart = { hidden: false, done: [] };
  const state: OnboardingState = {
    version: ONBOARDING_VERSION,
    status: "done",
    stoppedAt: null,
    quickStart,
    sampleProjectId: null,
    ...given,
  };
  const view: OnboardingView = { state, profiles: null, sample: null };
  return {
    getOnboarding: () => view,
    saveOnboarding({ profiles, status, stoppedAt = null, quickStartHidden }) {
      view.profiles = profiles ?? view.profiles;
      if (status) Object.assign(state, { status, stoppedAt, version: ONBOARDING_VERSION });
      state.quickStart.hidden = quickStartHidden ?? state.quickStart.hidden;
      return view;
    },
    createSampleProject() {
      view.sample = { projectId: fakeProject(2).id, examId: null };
      return { ...view.sample, created: true };
    },
  };
}
