// @vitest-environment jsdom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test } from "vitest";
import { navigate, useLeaveGuard, useRoute } from "./navigation.ts";
import type { Route } from "./routes.ts";

const settings: Route = { screen: "settings", params: {} };
const usage: Route = { screen: "usage", params: {} };

beforeEach(() => history.replaceState(null, "", "#/home"));
afterEach(cleanup);

test("screens follow pushed, replaced and typed addresses; only a push adds to the history", () => {
  const { result } = renderHook(useRoute);
  expect(result.current.screen).toBe("home");
  const before = history.length;
  act(() => navigate(settings));
  expect(result.current).toEqual(settings);
  expect(history.length).toBe(before + 1);
  act(() => navigate(usage, { replace: true }));
  act(() => navigate(usage));
  expect(result.current).toEqual(usage);
  expect(history.length).toBe(before + 1);

  history.replaceState(null, "", "#/projects");
  act(() => {
    dispatchEvent(new Event("hashchange"));
  });
  expect(result.current.screen).toBe("projects");
});

test("guards are asked from the newest to the oldest, and those that are gone no more", () => {
  const asked: { name: string; proceed: () => void }[] = [];
  const guard = (name: string) =>
    renderHook(
      ({ active }) =>
        useLeaveGuard(active, {
          keeps: (route) => route.screen === "usage",
          ask: (proceed) => asked.push({ name, proceed }),
        }),
      { initialProps: { active: true } },
    );
  const oldest = guard("oldest");
  const middle = guard("middle");
  guard("newest");

  navigate(usage);
  expect(location.hash).toBe("#/usage");
  expect(asked).toEqual([]);

  navigate(settings);
  expect(asked.map(({ name }) => name)).toEqual(["newest"]);
  middle.rerender({ active: false });
  asked[0]!.proceed();
  expect(asked.map(({ name }) => name)).toEqual(["newest", "oldest"]);
  expect(location.hash).toBe("#/usage");
  asked[1]!.proceed();
  expect(location.hash).toBe("#/settings");
  oldest.unmount();
});
