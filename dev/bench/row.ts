/**
 * The rows of `npm run bench`. The modules that `run.ts` names export arrays of them. Words choose rows by their name or
 * by their module's: `npm run bench -- store`.
 *
 *     export const store: Row[] = [
 *       { name: "read 1,000 projects, against the bare SQL", aim: 1.5, ours: () => …, baseline: () => … },
 *       { name: "interface, compressed", aim: 300, size: () => … },
 *     ];
 */
export type Row = RatioRow | SizeRow;

/** Compares a piece of the application's work with the barest way to do the same, both measured in the same run. */
export interface RatioRow {
  /** What is done, and against what. */
  name: string;
  /** The largest ratio, ours to the baseline, that is good enough. */
  aim: number;
  ours: Run;
  baseline: Run;
  /** Once before the first run of this row. */
  setup?: () => unknown;
  /** Once after the last, also when a run failed. */
  teardown?: () => unknown;
}

/** A promise is awaited. The whole call counts, unless it says itself from when to when, or how long. */
export type Run = (clock: { start(): void; stop(): void; report(ms: number): void }) => unknown;

export interface SizeRow {
  name: string;
  /** The largest good size, in KB (1,000 bytes). */
  aim: number;
  /** In KB. */
  size: () => number | Promise<number>;
}
