// @vitest-environment jsdom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { Level } from "#core/base/vocabularies.ts";
import { installFakeBridge, refusal } from "../testing/fake-bridge.ts";
import { useCommandQuery } from "./use-command-query.ts";

afterEach(cleanup);

/** A screen that lists the projects of a level. The test answers its questions itself, in any order. */
function openScreen(initial: { level: Level; skip?: boolean }) {
  // One entry for each call that reached the bridge, in the order of the calls: `answers[1]`
  // answers the second run, whenever the test likes. The number given as `searched` shows later
  // whose answer is on the screen.
  const answers: ((searched: number) => Promise<void>)[] = [];
  const bridge = installFakeBridge({
    listProjects: () =>
      new Promise((resolve) => {
        const counts = { all: 0, k12: 0, course: 0, program: 0, archived: 0, aiOff: 0 };
        answers.push((searched) => act(async () => resolve({ rows: [], searched, counts })));
      }),
  });
  const screen = renderHook(
    ({ level, skip }) => {
      // The input and the list of topics are new objects at each drawing, so these tests also show
      // that the hook compares content and not identity.
      const query = useCommandQuery("listProjects", { level }, { domains: ["projects"], skip });
      return { ...query, searched: query.data?.searched };
    },
    { initialProps: initial },
  );
  // An empty asynchronous `act` lets waiting promises and effects finish.
  const settle = () => act(async () => {});
  return { ...screen, bridge, answers, settle };
}

test("a query runs again for another input or an announced topic, not for an equal input", async () => {
  const { result, rerender, bridge, answers, settle } = openScreen({ level: "k12" });
  expect(result.current).toMatchObject({ loading: true, data: undefined, error: undefined });
  await settle();
  await answers[0]!(1);
  expect(result.current).toMatchObject({ loading: false, searched: 1 });

  const { reload } = result.current;
  rerender({ level: "k12" });
  // "usage" is not among the query's `domains`, so neither this nor the equal input above adds a
  // call.
  await act(async () => bridge.emit("usage"));
  expect(bridge.calls).toHaveLength(1);

  // No run is under way now, so the topic starts one at once. The old answer stays visible while
  // it loads, and `reload` is still the same function.
  await act(async () => bridge.emit("projects"));
  expect(bridge.calls).toHaveLength(2);
  expect(result.current).toMatchObject({ loading: true, searched: 1, reload });

  // The second run is still unanswered: another input does not wait for it, unlike an announced
  // topic.
  rerender({ level: "course" });
  await settle();
  expect(bridge.inputsOf("listProjects")).toEqual([{ level: "k12" }, { level: "k12" }, { level: "course" }]);
});

test("only the newest run's answer counts", async () => {
  const { result, rerender, answers, settle, unmount } = openScreen({ level: "k12" });
  await settle();
  rerender({ level: "course" });
  await settle();
  // The newer run answers first. The older one then finds that `reading` no longer holds its own
  // record, and is ignored.
  await answers[1]!(2);
  await answers[0]!(1);
  expect(result.current).toMatchObject({ loading: false, searched: 2 });
  act(() => result.current.reload());
  unmount();
  await answers.at(-1)!(3);
  expect(result.current.searched).toBe(2);
});

test("while changes keep coming each run is shown, but none over what a command has answered since", async () => {
  const { result, bridge, answers, settle } = openScreen({ level: "k12" });
  await settle();
  // Both topics arrive during a run and only mark it as outdated. Its answer is shown, then a
  // single run follows for the two: one call before the loop, two after the first round, three
  // after the second.
  for (const searched of [1, 2]) {
    await act(async () => {
      bridge.emit("projects");
      bridge.emit("projects");
    });
    await answers.at(-1)!(searched);
    expect(result.current).toMatchObject({ searched, loading: true });
    expect(answers).toHaveLength(searched + 1);
  }
  // `show` disowns the third run and starts a fourth. So the 3 is dropped, the 4 stays, and the 5
  // replaces it, being asked for after the command's answer.
  await act(async () => result.current.show({ ...result.current.data!, searched: 4 }));
  await answers[2]!(3);
  expect(result.current.searched).toBe(4);
  await answers[3]!(5);
  expect(result.current).toMatchObject({ searched: 5, loading: false });
});

test("a failed run keeps the last good data", async () => {
  const { result, bridge, answers, settle } = openScreen({ level: "k12" });
  await settle();
  await answers[0]!(1);
  // Replaced only after the first answer, so that there is good data to keep when the reload
  // fails.
  bridge.handlers.listProjects = () => {
    throw refusal("STORE_FAILED", { count: 2 }, 5);
  };
  await act(async () => result.current.reload());
  expect(result.current).toMatchObject({ loading: false, searched: 1 });
  // `takeReply` copies the code and the parameters alone; nothing else of the refusal reaches the
  // screen.
  expect(result.current.error).toEqual({ code: "STORE_FAILED", params: { count: 2 } });
});

test("a skipped query waits, and one that is skipped while it runs drops its answer", async () => {
  const { result, rerender, bridge, answers, settle } = openScreen({ level: "k12", skip: true });
  await settle();
  expect(result.current).toMatchObject({ loading: false, data: undefined });
  expect(bridge.calls).toHaveLength(0);

  rerender({ level: "k12", skip: false });
  await settle();
  rerender({ level: "k12", skip: true });
  await answers[0]!(1);
  // Skipping ends the run's claim but changes no state: `loading` stays true, as the dropped run
  // had set it.
  expect(result.current).toMatchObject({ loading: true, data: undefined });
});
