import { expect, onTestFinished, test, vi } from "vitest";
import { range } from "#core/base/lists.ts";
import { Paced } from "./pace.ts";

test.each([
  ["quick draws miss no word", 1, 10, 100, 100],
  ["slow ones leave the window most of its time", 100, 10, 2, 5],
  ["so do quick ones in a flood", 5, 1, 4, 12],
])("%s, and the last word is drawn", async (_, drawMs, wordMs, least, most) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  let written = 0;
  let spent = 0;
  const drawn: number[] = [];
  const clock = performance.now.bind(performance);
  vi.spyOn(performance, "now").mockImplementation(() => clock() + spent);
  const show = Paced(() => {
    drawn.push(written);
    spent += drawMs;
  });
  for (written of range(100)) {
    show();
    await Promise.resolve();
    await vi.advanceTimersByTimeAsync(wordMs);
  }
  await vi.runAllTimersAsync();
  expect(drawn.at(-1)).toBe(99);
  expect(drawn.length).toBeGreaterThanOrEqual(least);
  expect(drawn.length).toBeLessThanOrEqual(most);
});
