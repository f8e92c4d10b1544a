// @vitest-environment jsdom
import { act, cleanup, render, waitFor } from "@testing-library/react";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import type { TeachPrefillCard } from "#core/assistant/prefill-card.ts";
import type { AssistantActions } from "../assistant/store.ts";
import type { NewTeachDialog } from "../teach/NewTeachDialog.tsx";
import { installFakeBridge, refusal } from "../testing/fake-bridge.ts";
import { useShellActions } from "./use-shell-actions.tsx";

/**
 * Taken from the real component, so the tests follow its props although the component itself is
 * replaced.
 */
type DialogProps = Parameters<typeof NewTeachDialog>[0];
/**
 * `vi.mock` is moved above the imports, so the object its factory uses has to be hoisted as well.
 */
const dialog = vi.hoisted(() => ({ props: null as unknown }));
vi.mock("../teach/NewTeachDialog.tsx", () => ({
  // Keeps the props of the latest render. The tests read them and call `onCreated` themselves
  // instead of filling in a form.
  NewTeachDialog: (props: unknown) => {
    dialog.props = props;
    return <div role="dialog" />;
  },
}));

// Loads the job's module beforehand, so that no test spends its waiting time on the first import.
beforeAll(() => import("../assistant/cards/QuickStartJob.tsx"));
afterEach(cleanup);

/** Work that cannot be read is not begun, but left to its setup. */
const unreadable = () => Promise.reject(refusal("STORE_FAILED"));

const ids = {
  projectId: "00000000-0000-4000-8000-000000000001",
  artifactId: "00000000-0000-4000-8000-000000000002",
};
/**
 * The address of a work's setup step, where a job ends up when its work cannot be read.
 */
const setupOf = (segment: string) => `#/projects/${ids.projectId}/${segment}/${ids.artifactId}?step=setup`;

/**
 * Gives the hook a component to live in: the actions go out through `take`, and the dialogs are
 * drawn as in the real frame.
 */
function Shell({ take }: { take: (actions: AssistantActions) => void }) {
  const { actions, dialogs } = useShellActions();
  take(actions);
  return dialogs;
}

/**
 * Each test starts from the home address, because the hash is what shows whether an action
 * navigated.
 */
function openActions() {
  history.replaceState(null, "", "#/home");
  const take = vi.fn<(actions: AssistantActions) => void>();
  const { queryByRole } = render(<Shell take={take} />);
  // The actions are read once after the first render; the hook keeps the same object, so they stay
  // valid through later ones.
  return { actions: take.mock.lastCall![0], dialogShown: () => queryByRole("dialog") !== null };
}

/**
 * A complete proposal with a chapter and a topic. Tests take `scope` away to reach the dialog
 * instead of the direct creation.
 */
const card: TeachPrefillCard = {
  command: "prefill_setup",
  label: "Soạn slide",
  kind: "deck",
  prefill: { mon: "toan", lop: 10, tenBai: "Mệnh đề", quiz: [3, 3, 2, 0] },
  scope: { chuong: 1, chuDe: 2 },
  names: { chuong: "Mệnh đề và tập hợp", chuDe: "Mệnh đề" },
};

// The lesson row expects `quiz` to be undefined although the card carries one, as only a deck is
// created with it.
test.each([
  ["deck", [3, 3, 2, 0], "decks"],
  ["lesson", undefined, "lessons"],
] as const)("a proposed %s on a topic of the curriculum is created at once", async (kind, quiz, segment) => {
  const bridge = installFakeBridge({ createTeach: () => ids, getDeck: unreadable, getLesson: unreadable });
  const { actions } = openActions();
  // The control character becomes a space and the outer blanks go, which gives "Soạn bài" in the
  // input below.
  await act(async () => expect(await actions.prefillTeach({ ...card, kind }, " Soạn\u0007bài\n")).toBe(true));
  expect(bridge.inputsOf("createTeach")).toEqual([
    {
      projectId: null,
      scope: { mon: "toan", lop: 10, chuong: 1, chuDe: 2 },
      tenBai: "Mệnh đề",
      quiz,
      prefilled: ["mon", "lop", "chuong", "chuDe", "tenBai", "quiz"],
      kind,
      ghiChu: "Soạn bài",
    },
  ]);
  // Reading the new work fails here, so the job falls back to the setup step.
  await waitFor(() => expect(location.hash).toBe(setupOf(segment)));

  bridge.handlers.createTeach = () => {
    throw refusal("STORE_FAILED");
  };
  // A refused creation comes back as false, not as an exception.
  await act(async () => expect(await actions.prefillTeach(card, "")).toBe(false));
});

test("two cards pressed in a row are both begun", async () => {
  // `pop` takes from the end, so the first creation gets the id ending in 2 and the second the one
  // ending in 1.
  const made = [1, 2].map((number) => ({ ...ids, artifactId: `00000000-0000-4000-8000-00000000000${number}` }));
  // The delay keeps the first job busy for a moment, so the second really has to wait its turn.
  const getDeck = () => new Promise<never>((_, reject) => setTimeout(() => reject(refusal("STORE_FAILED")), 20));
  const bridge = installFakeBridge({ createTeach: () => made.pop()!, getDeck });
  const { actions } = openActions();
  // Both calls run before a render in between, which would lose one of them if the queue were
  // overwritten rather than appended to.
  await act(() => Promise.all([actions.prefillTeach(card), actions.prefillTeach(card)]));
  await waitFor(() => expect(bridge.inputsOf("getDeck")).toHaveLength(2));
  // The second one does not take the teacher away from the setup of the first.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  // After 50 ms the second reading, which fails after 20, is over as well, and the address still
  // names the first work.
  expect(location.hash).toContain(bridge.inputsOf("getDeck")[0]!.artifactId);
});

// Each row gives the way the dialog was opened, the result it reports and the address expected
// afterwards. "#/home" means that the frame did nothing more than close the dialog.
test.each<[string, Partial<DialogProps>, Parameters<DialogProps["onCreated"]>[0], string]>([
  ["is begun", { startNow: true }, { kind: "deck", ...ids }, setupOf("decks")],
  ["is under way as a bundle", { startNow: true }, { kind: "lesson", ...ids, bundle: true }, "#/home"],
  ["is under way from free words", { startNow: true }, { kind: "deck", ...ids, custom: "started" }, "#/home"],
  ["is set up", { startNow: false }, { kind: "lesson", ...ids }, setupOf("lessons")],
  ["is shown at work", { startNow: false }, { kind: "deck", ...ids, custom: "started" }, setupOf("decks")],
  ["was opened already", { startNow: false }, { kind: "deck", ...ids, custom: "setup" }, "#/home"],
])("what the dialog for lesson plans and decks made %s", async (_, { startNow }, result, hash) => {
  installFakeBridge({ getDeck: unreadable });
  const { actions, dialogShown } = openActions();
  await act(async () => {
    // A card without a topic opens the dialog with `startNow`, the tool button opens it without.
    if (startNow) await actions.prefillTeach({ ...card, scope: undefined, names: undefined }, "Cả lớp yếu");
    else actions.openTool("lesson", ids.projectId);
  });
  await waitFor(() => expect(dialogShown()).toBe(true));
  const props = dialog.props as DialogProps;
  // Without a scope, `chuong` and `chuDe` are missing from the prefilled fields, since the card
  // did not settle them.
  expect(props).toMatchObject(
    startNow
      ? { projectId: null, startNow, prefill: { kind: "deck", lop: 10, prefilled: ["mon", "lop", "tenBai", "quiz"] } }
      : { projectId: ids.projectId, startNow, prefill: { kind: "lesson" } },
  );
  // Reports the result as the dialog would after creating the work.
  await act(async () => props.onCreated(result));
  expect(dialogShown()).toBe(false);
  await waitFor(() => expect(location.hash).toBe(hash));
});

// A chapter number without a topic is no scope, so it travels under `named`.
test("a card without a topic hands its chapter to the dialog", async () => {
  const { actions, dialogShown } = openActions();
  const prefill = { mon: "toan", lop: 10, chuong: 2 } as const;
  await act(() => actions.prefillTeach({ ...card, prefill, scope: undefined, names: undefined }));
  await waitFor(() => expect(dialogShown()).toBe(true));
  expect((dialog.props as DialogProps).prefill?.named).toEqual({ chuong: 2 });
});

// The emoji takes two UTF-16 units, which makes the text 1001 units long. Only the 999 letters may
// remain; a cut at 1000 would leave half a character.
test("the note of a new work is cut between characters", async () => {
  const { actions, dialogShown } = openActions();
  await act(async () => {
    // A bundle goes to the dialog even though the card has a scope.
    await actions.prefillTeach({ ...card, kind: "bundle" }, `${"a".repeat(999)}😀`);
  });
  await waitFor(() => expect(dialogShown()).toBe(true));
  expect((dialog.props as DialogProps).prefill?.ghiChu).toBe("a".repeat(999));
});
