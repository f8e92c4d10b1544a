/*
 * Drives Connectivity on fake timers, with Date.now as its monotonic clock, so that probes,
 * held-back notices and timestamps all move together.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Connectivity } from "./connectivity.ts";

beforeEach(() => void vi.useFakeTimers({ now: new Date("2026-03-01T00:00:00Z") }));
afterEach(() => void vi.useRealTimers());

function monitored() {
  const [health, emit, listener] = [vi.fn(async () => true), vi.fn(), vi.fn()];
  const monitor = Connectivity({ health, emit, clock: () => new Date(), monotonic: Date.now });
  // It stands before the counted listener, so its rejection must not keep the next one from being
  // called.
  monitor.onOnline(() => Promise.reject(new Error()));
  monitor.onOnline(listener);
  return { monitor, health, emit, listener };
}

test("failures are told once and share a probe; the probes go on until the stop", async () => {
  const { monitor, health, emit, listener } = monitored();
  monitor.start();
  await vi.advanceTimersByTimeAsync(1000);
  health.mockClear().mockRejectedValueOnce(new Error());
  monitor.markFailed();
  monitor.markFailed();
  await vi.advanceTimersByTimeAsync(1000);
  expect([health, emit, listener].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0]);
  expect([monitor.online(), monitor.offlineSince()]).toEqual([false, "2026-03-01T00:00:01.000Z"]);
  // The probes at 20 s and 40 s both succeed; the first ends the outage, which adds one emit and
  // one listener call.
  await vi.advanceTimersByTimeAsync(40_000);
  monitor.stop();
  await vi.advanceTimersByTimeAsync(40_000);
  expect([health, emit, listener].map(({ mock }) => mock.calls.length)).toEqual([3, 2, 1]);
  expect([monitor.online(), monitor.offlineSince()]).toEqual([true, null]);
});

test.each([
  ["is told 20 s after it", false, 2],
  ["is not told when the connection is gone again by then", true, 1],
])("a return 5 s after the last %s", async (_, goneAgain, calls) => {
  const { monitor, listener } = monitored();
  // The return at 0 s is told at once. Both returns at 5 s share one timer of 15 s, so at 19.999 s
  // there is still one call, and the last millisecond decides.
  for (const pause of [5000, 0, 14_999]) {
    monitor.markFailed();
    monitor.markOk();
    await vi.advanceTimersByTimeAsync(pause);
  }
  expect(listener).toHaveBeenCalledTimes(1);
  if (goneAgain) monitor.markFailed();
  await vi.advanceTimersByTimeAsync(1);
  expect(listener).toHaveBeenCalledTimes(calls);
});
