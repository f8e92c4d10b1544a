// @vitest-environment jsdom
import { act, fireEvent, renderHook } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { useIsTeacherPresent } from "./presence.ts";

test("the teacher is away after a quiet while or in another window, and back with the next movement", () => {
  vi.useFakeTimers();
  // Registered before anything can fail, so the real clock comes back even when an expectation
  // below throws.
  onTestFinished(() => void vi.useRealTimers());
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const { result, unmount } = renderHook(useIsTeacherPresent);
  const after = (happening: () => unknown) => {
    // `void` drops what the step returns, so `act` stays synchronous and the hook has redrawn when
    // `result.current` is read.
    act(() => void happening());
    return result.current;
  };
  const tenSeconds = () => vi.advanceTimersByTime(10_000);
  const movement = () => fireEvent.pointerMove(document.body);

  // The first movement restarts the 15 second wait: the next spell ends 10 seconds into it, the
  // one after at 20, past its end.
  const quietSpells = [tenSeconds, movement, tenSeconds, tenSeconds, movement];
  expect(quietSpells.map(after)).toEqual([true, true, true, false, true]);

  hasFocus.mockReturnValue(false);
  expect([() => fireEvent.blur(window), movement].map(after)).toEqual([false, false]);
  hasFocus.mockReturnValue(true);
  expect(after(() => fireEvent.focus(window))).toBe(true);

  unmount();
  // The focus event has just started a new wait, which the hook's cleanup must clear.
  expect(vi.getTimerCount()).toBe(0);
});
