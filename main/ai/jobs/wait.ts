/** Waits that can be cut short. */
import { setTimeout } from "node:timers/promises";

/** Lets the time pass. The signal tells that nobody waits for it any longer. */
export type Sleep = (milliseconds: number, signal: AbortSignal) => Promise<unknown>;

/** Resolves when the time has passed, or as soon as one of the signals has fired. */
export type Wait = (milliseconds: number, ...signals: AbortSignal[]) => Promise<void>;

const timer: Sleep = (milliseconds, signal) => setTimeout(milliseconds, undefined, { signal });

export const Wait =
  (sleep = timer): Wait =>
  (milliseconds, ...signals) =>
    new Promise((resolve) => {
      const signal = AbortSignal.any(signals);
      if (signal.aborted) return resolve();
      const end = () => {
        signal.removeEventListener("abort", end);
        resolve();
      };
      signal.addEventListener("abort", end);
      sleep(milliseconds, signal).then(end, end);
    });
