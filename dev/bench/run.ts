/** `npm run bench`: how fast the application is, as ratios to baselines that are measured in the same run. */
import type { RatioRow, Row, Run } from "./row.ts";

const MODULES = [
  "shell",
  "interface",
  "exam-screen",
  "lesson-screen",
  "answer-view",
  "store",
  "store-records",
  "jobs",
  "reading",
  "document-import",
  "retrieval",
  "papers",
  "slides",
  "skills",
  "assistant-request",
];

/** A row is measured until its time is up, but at least and at most so many times. */
const ROW_MS = 15_000;
const RUNS = { least: 5, most: 50 };

async function time(run: Run): Promise<number> {
  let start = performance.now();
  let end: number | undefined;
  await run({
    start: () => {
      start = performance.now();
    },
    stop: () => {
      end = performance.now();
    },
    report: (measured) => {
      end = start + measured;
    },
  });
  return (end ?? performance.now()) - start;
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;
const ms = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ms`;

async function measureRatio({ ours, baseline, setup, teardown }: RatioRow) {
  try {
    await setup?.();
    for (const run of [ours, baseline]) await time(run);
    const times: [ours: number[], baseline: number[]] = [[], []];
    // A computer's pace changes within seconds: a run is compared only with the one beside it.
    const ratios: number[] = [];
    const end = performance.now() + ROW_MS;
    for (let pair = 0; pair < RUNS.most && (pair < RUNS.least || performance.now() < end); pair += 1) {
      // Each goes first as often as the other, so that neither always finds what the other has warmed.
      for (const which of pair % 2 ? [1, 0] : [0, 1]) times[which]!.push(await time(which ? baseline : ours));
      ratios.push(times[0][pair]! / times[1][pair]!);
    }
    const value = median(ratios);
    return { value, shown: value.toFixed(2), times: times.map((each) => ms(median(each))).join(" / ") };
  } finally {
    await teardown?.();
  }
}

async function measure(row: Row) {
  if ("ours" in row) return measureRatio(row);
  const value = await row.size();
  return { value, shown: `${Math.round(value)} KB`, times: "" };
}

const line = (verdict: string, result: string, aim: string, times: string, name: string) =>
  console.log(`${verdict.padEnd(7)}${result.padStart(7)}${aim.padStart(5)}${times.padStart(20)}  ${name}`);

// Whatever is measured, no real service hears of it.
process.env.BACKEND_URL ??= "http://127.0.0.1:9";
const words = process.argv.slice(2).map((word) => word.toLowerCase());
line("", "ratio", "aim", "ours / baseline", "");
for (const module of MODULES) {
  const rows = Object.values(await import(`./${module}.ts`)).filter(Array.isArray) as Row[][];
  for (const row of rows.flat()) {
    if (words.length > 0 && !words.some((word) => `${module} ${row.name}`.toLowerCase().includes(word))) continue;
    try {
      const { value, shown, times } = await measure(row);
      line(value <= row.aim ? "good" : "over", shown, String(row.aim), times, row.name);
    } catch (error) {
      line("failed", "", "", "", row.name);
      console.error(error);
      process.exitCode = 1;
    }
  }
}
process.exit();
