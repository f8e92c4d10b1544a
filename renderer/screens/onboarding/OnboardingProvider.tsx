/** Stands above the frame, which everything in the welcome and the tour points at. */
import { type ReactNode, useRef, useState } from "react";
import { ONBOARDING_VERSION, type OnboardingState } from "#core/app/onboarding.ts";
import type { CommandInput } from "#core/commands.ts";
import { callCommand } from "../../shell/bridge.ts";
import { lazyScreen } from "../../shell/lazy-screen.tsx";
import { defaultProfiles, type Onboarding, OnboardingContext } from "../../shell/onboarding.ts";
import { useChangedTopics } from "../../shell/use-changed-topics.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { type TourRequest, tourSteps } from "./tour/steps.ts";
import type { WelcomeChoice, WelcomeMode } from "./WelcomeDialog.tsx";

// Most starts show neither.
const WelcomeDialog = lazyScreen(async () => (await import("./WelcomeDialog.tsx")).WelcomeDialog);
/**
 * Both dialogs load on demand, each with its own import.
 */
const GuidedTour = lazyScreen(async () => (await import("./tour/GuidedTour.tsx")).GuidedTour);

/**
 * A status of new wins over the version, so a newcomer gets the full welcome and not the news.
 * Everyone else sees the news only while the stored version is lower than ONBOARDING_VERSION; null
 * shows no dialog.
 */
function onboardingMode({ status, version }: OnboardingState): WelcomeMode | null {
  if (status === "new") return "first";
  return version < ONBOARDING_VERSION ? "whats_new" : null;
}

export function OnboardingProvider({ children }: { children: ReactNode }) {
  const { data: view = null, reload } = useCommandQuery("getOnboarding", {}, { domains: ["onboarding", "projects"] });
  /** Undefined until the first view has decided; no later one does. */
  const [mode, setMode] = useState<WelcomeMode | null>();
  // Set during render, so React renders again at once with the decision. Null counts as decided
  // too: only undefined lets this line act, and a replay asked for before the first view is kept.
  if (view && mode === undefined) setMode(onboardingMode(view.state));
  const [busy, setBusy] = useState(false);
  // A ref besides the busy state: a second call before the next render would still read busy as
  // false, and could make a second sample project.
  const finishing = useRef(false);
  const [tour, setTour] = useState<TourRequest | null>(null);
  // Gives each tour a new id, which is the key of GuidedTour: a later tour mounts afresh and
  // shares no state with the one before.
  const tours = useRef(0);
  const [notice, setNotice] = useState<Onboarding["notice"]>(null);
  const profiles = view?.profiles ?? defaultProfiles;

  /** A failure needs no word of its own: the next view shows what is stored. */
  async function save(change: CommandInput<"saveOnboarding">) {
    const { ok } = await callCommand("saveOnboarding", change);
    reload();
    return ok;
  }

  async function finishWelcome(choice: WelcomeChoice, startsTour: boolean) {
    if (finishing.current) return;
    finishing.current = true;
    setBusy(true);
    // Null when nothing had to be made, because the box was not ticked or a sample exists already.
    // A failed answer does not stop the welcome: it ends as a warning, and the tour leaves out the
    // sample's stops.
    const made = choice.sample && !view?.sample ? await callCommand("createSampleProject", {}) : null;
    await save({
      profiles: choice.profiles ?? undefined,
      status: startsTour ? "touring" : "deferred",
      quickStartHidden: mode === "whats_new" ? undefined : false,
    });
    finishing.current = false;
    setBusy(false);
    setMode(null);
    setNotice(made && !made.ok ? { tone: "warning", text: errorMessage(made.code, made) } : null);
    if (!startsTour) return;
    // The view in this closure dates from before the creation, so a sample just made is taken from
    // the command's answer.
    const sample = made?.ok ? made.data : (view?.sample ?? null);
    tours.current += 1;
    const steps = tourSteps({ profiles: choice.profiles ?? profiles, hasSample: sample !== null });
    setTour({ id: tours.current, steps, sample });
  }

  const onboarding: Onboarding = {
    view,
    profiles,
    tour,
    notice,
    replay() {
      // Taking the tour away unmounts GuidedTour, whose cleanup ends the walk silently. No call of
      // endTour follows, so the stop is saved here, without a stop point.
      if (tour) save({ status: "stopped", stoppedAt: null });
      setTour(null);
      setNotice(null);
      setMode("replay");
    },
    endTour(reason, stoppedAt) {
      setTour(null);
      save(reason === "done" ? { status: "done" } : { status: "stopped", stoppedAt });
      if (reason !== "done") setNotice({ tone: "info", text: onboardingTexts.stopped });
    },
    saveProfiles: (profiles) => save({ profiles }),
    hideQuickStart: () => save({ quickStartHidden: true }),
    dismissNotice: () => setNotice(null),
  };
  useChangedTopics(["help"], onboarding.replay);

  return (
    <OnboardingContext value={onboarding}>
      {children}
      {tour && <GuidedTour key={tour.id} tour={tour} onEnd={onboarding.endTour} />}
      {view && mode && (
        <WelcomeDialog
          mode={mode}
          profiles={view.profiles}
          hasSample={view.sample !== null}
          busy={busy}
          onStart={(choice) => finishWelcome(choice, true)}
          onLater={(choice) => finishWelcome(choice, false)}
        />
      )}
    </OnboardingContext>
  );
}
