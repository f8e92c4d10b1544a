// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { OnboardingState } from "#core/app/onboarding.ts";
import { WithAssistant } from "../../testing/assistant.tsx";
import { type FakeHandlers, installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { onboardingHandlers } from "../../testing/fake-onboarding.ts";
import { onboardingTexts as texts } from "../../texts/onboarding-texts.ts";
import { upcomingLevelsNote } from "../../texts/tour-texts.ts";
import { OnboardingNotice } from "./OnboardingNotice.tsx";
import { OnboardingProvider } from "./OnboardingProvider.tsx";
import { QuickStart } from "./QuickStart.tsx";

// Loads both modules before the clock is faked, so that their first load does not fall within a
// test.
beforeAll(() => Promise.all([import("./WelcomeDialog.tsx"), import("./tour/GuidedTour.tsx")]));
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "info").mockImplementation(() => {});
  // The address outlives a test, and one case below moves to another screen, so each test starts
  // from home again.
  history.replaceState(null, "", "#/home");
});
// The order matters: the tree is unmounted first, then the timers still pending run on the fake
// clock, and only then does the real clock return.
afterEach(() => {
  cleanup();
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
});

/**
 * Plain elements with these names stand in for the parts of the shell that the tour points at.
 */
const ANCHORS = ["rail", "home-composer", "rail-create", "project-sample", "rail-settings", "rail-help"];
const anchor = (name: string) => document.querySelector<HTMLElement>(`[data-tour="${name}"]`)!;

/** Lets answers arrive and code load, then the time pass: by default a little more than a frame. */
async function pass(ms = 20) {
  // The first advance of 0 ms lets promises settle, which may start an import. The import is then
  // awaited, and only afterwards does the asked time pass; in another order the time could run out
  // before the dialog is there.
  await act(() => vi.advanceTimersByTimeAsync(0));
  await act(() => vi.dynamicImportSettled());
  await act(() => vi.advanceTimersByTimeAsync(ms));
}
async function press(name: string, role = "button") {
  fireEvent.click(screen.getByRole(role, { name }));
  await pass();
}
/**
 * The key goes to whatever has the focus, so these presses also depend on the focus being inside
 * the dialog. `repeat` imitates a key held down.
 */
async function key(key: string, repeat = false) {
  fireEvent.keyDown(document.activeElement!, { key, repeat });
  await pass();
}
/**
 * Undefined means that no tour is open; an empty text means that one is open but still waits for
 * its next step.
 */
const stepShown = () => document.querySelector(".lx-tour + [role=status]")?.textContent;

/**
 * Handlers given by a test override the usual ones. `lastSaved` reads the latest save at the time
 * it is called, so it can be used after each action.
 */
async function open(state: Partial<OnboardingState>, handlers: FakeHandlers = {}) {
  const bridge = installFakeBridge({ ...onboardingHandlers(state), ...handlers });
  render(
    <WithAssistant>
      <OnboardingProvider>
        <OnboardingNotice />
        {ANCHORS.map((name) => (
          <div key={name} data-tour={name} />
        ))}
        <QuickStart onCreateProject={() => {}} onNewExam={() => {}} />
      </OnboardingProvider>
    </WithAssistant>,
  );
  await pass();
  return { ...bridge, lastSaved: () => bridge.inputsOf("saveOnboarding").at(-1) };
}

/**
 * The sample box is ticked at first, so the press clears it. The tour without the sample has the 5
 * steps that later expectations count.
 */
async function startTour({ sample = false } = {}) {
  const app = await open({ status: "new" });
  if (!sample) await press(texts.sampleBox, "checkbox");
  await press(texts.start);
  return app;
}

test("without a level the welcome can only be left, and no empty list is saved; the checklist follows", async () => {
  const app = await open({ status: "new" });
  // While the welcome is open it holds the focus on its title, and the checklist stays away.
  expect([document.activeElement?.textContent, screen.queryByText(texts.quickTitle)]).toEqual([
    texts.welcomeTitle,
    null,
  ]);
  // This level is ticked at first, so the press leaves none chosen and both buttons are disabled.
  // Escape still works, and the save then carries no `profiles` at all.
  await press("Giáo viên phổ thông", "checkbox");
  screen.getByText(texts.profilesNeedOne);
  expect(screen.getAllByRole<HTMLButtonElement>("button").map(({ disabled }) => disabled)).toEqual([true, true]);
  await key("Escape");
  expect([app.lastSaved(), screen.queryByRole("dialog")]).toEqual([
    { status: "deferred", quickStartHidden: false },
    null,
  ]);
  screen.getByRole("status", { name: "Đã xong 0 trên 5 việc" });
  await press(texts.quickHide);
  expect(screen.queryByText(texts.quickTitle)).toBeNull();
});

test("what is new is told without the sample, and leaves the checklist as it is", async () => {
  // A stored version of 0 brings up what is new instead of the welcome. Leaving it saves the same
  // status as before and asks for no sample.
  const app = await open({ status: "deferred", version: 0 });
  screen.getByRole("dialog", { name: texts.whatsNewTitle });
  await press(texts.later);
  expect([app.lastSaved(), app.inputsOf("createSampleProject")]).toEqual([
    { profiles: ["k12"], status: "deferred" },
    [],
  ]);
});

test("when the sample cannot be made, the tour goes without it and a notice says why", async () => {
  const app = await open({ status: "new" }, { createSampleProject: () => Promise.reject(refusal("STORE_FAILED")) });
  await press("Giảng viên đại học", "checkbox");
  await press(texts.start);
  screen.getByText("Không mở hoặc ghi được kho dữ liệu trên máy này.");
  await press("Tiếp");
  await key("ArrowRight");
  // The button leads to step 2 and the first arrow to step 3; the repeated key is ignored, so the
  // tour is still at 3.
  await key("ArrowRight", true);
  expect(stepShown()).toBe("Bước 3 trên 5: Soạn đề, soạn bài dạy");
  expect(screen.getByRole("dialog").textContent).toContain(upcomingLevelsNote);
  await key("Escape");
  // The stop is stored under the name of the step, "create", not under that of its anchor,
  // "rail-create".
  expect(app.lastSaved()).toEqual({ status: "stopped", stoppedAt: "create" });
  screen.getByText(texts.stopped);
});

test("a step waits for its anchor, and is no longer counted when that does not come", async () => {
  const app = await startTour({ sample: true });
  // A hidden anchor counts as not there. After about 1.9 seconds the tour still waits, and it goes
  // on as soon as the anchor shows.
  anchor("home-composer").hidden = true;
  await press("Tiếp");
  await pass(1900);
  expect(stepShown()).toBe("");
  anchor("home-composer").hidden = false;
  await pass();
  anchor("rail").hidden = true;
  await press("Trước");
  await pass(2000);
  // Going back finds no "rail" within the time, so that step is dropped and the next one becomes
  // number 1.
  expect(stepShown()).toBe("Bước 1 trên 6: Trợ lý Lessora");
  for (let step = 0; step < 3; step += 1) await press("Tiếp");
  await pass(2000);
  // The total falls from 6 to 5 because another step on the way found no anchor in time.
  expect(stepShown()).toBe("Bước 4 trên 5: Cài đặt");
  await press("Tiếp");
  await press("Xong");
  expect([app.lastSaved(), screen.queryByText(texts.stopped)]).toEqual([{ status: "done" }, null]);
});

test("a screen that still loads is waited for", async () => {
  await startTour();
  // With an element of this class on the page, the wait outlasts 5 seconds instead of ending near
  // 2, and the total stays at 5.
  anchor("rail").className = "lx-shell__main";
  anchor("home-composer").hidden = true;
  await press("Tiếp");
  await pass(5000);
  anchor("home-composer").hidden = false;
  await pass();
  expect(stepShown()).toBe("Bước 2 trên 5: Trợ lý Lessora");
});

test("the second half of a double click neither ends the tour nor presses what lay under it", async () => {
  await startTour();
  // Time passes first, so that the click on the veil is close to the press on "Tiếp" alone and not
  // to the start of the tour.
  await pass(1000);
  await press("Tiếp");
  fireEvent.click(document.querySelector(".lx-tour__veil")!);
  expect(stepShown()).toBe("Bước 2 trên 5: Trợ lý Lessora");
  await press("Bỏ qua");
  // `fireEvent.click` returns false when a handler has prevented the default. Right after the tour
  // closes the click is swallowed; 400 ms later it goes through.
  expect(fireEvent.click(anchor("rail"))).toBe(false);
  await pass(400);
  expect(fireEvent.click(anchor("rail"))).toBe(true);
});

test.each<[string, () => unknown]>([
  ["a click on the veil", () => fireEvent.click(document.querySelector(".lx-tour__veil")!)],
  ["a press on the anchor", () => fireEvent.pointerDown(anchor("rail"))],
  ["another dialog", () => anchor("rail").insertAdjacentHTML("beforeend", '<div aria-modal="true"></div>')],
  ["another screen", () => location.assign("#/projects")],
])("%s ends the tour", async (_, interrupt) => {
  const app = await startTour();
  // Without this pause the click on the veil could be taken for the second half of the press that
  // started the tour.
  await pass(1000);
  interrupt();
  await pass();
  // The tour was at its first step, so each interruption stores "rail", unlike the replay below,
  // which stores null.
  expect([stepShown(), app.lastSaved()]).toEqual([undefined, { status: "stopped", stoppedAt: "rail" }]);
});

test("a replay stops a running tour at no step, and offers the stored levels", async () => {
  const app = await startTour();
  // The replay is asked for by an event from the bridge, not by a button on the page.
  act(() => app.emit("help"));
  await pass();
  expect([stepShown(), app.lastSaved()]).toEqual([undefined, { status: "stopped", stoppedAt: null }]);
  screen.getByText("Hồ sơ làm việc: Giáo viên phổ thông.");
});
