/** The books of the development backend. Its calls are free until a test gives them a price. */
import type { CostEstimate, CostEstimateRequest, JobUsage, MonthlyUsage } from "#core/ai/backend.ts";
import type { TokenUsage } from "#core/base/values.ts";

type Call = { jobId: string; skillId: string; usage: TokenUsage; price: number; booked: boolean };

/** From this share of the budget on, it is nearly used up. */
const NEAR_SHARE = 0.8;
/** An estimate lies so far to either side of the price. */
const ESTIMATE_SPREAD = 0.25;
const DEVICE = { deviceId: "00000000-0000-4000-8000-000000000001", deviceName: "Máy minh họa" };

const money = (dong: number) => dong.toFixed(6);
const tokensOf = (value: unknown) => Math.ceil(JSON.stringify(value).length / 3);

function totalsOf(calls: Call[]) {
  const sum = (of: (call: Call) => number) => calls.reduce((total, call) => total + of(call), 0);
  return {
    calls: calls.length,
    inputTokens: sum((call) => call.usage.inputTokens),
    outputTokens: sum((call) => call.usage.outputTokens),
    cacheWriteTokens: 0,
    cacheReadTokens: 0,
    amount: money(sum((call) => call.price)),
  };
}

export function Ledger() {
  const calls: Call[] = [];
  const booked = () => calls.filter((call) => call.booked);
  const spent = () => Number(totalsOf(booked()).amount);
  const remaining = () => (ledger.budget === null ? null : Math.max(0, ledger.budget - spent()));
  const moneyOrNull = (dong: number | null) => (dong === null ? null : money(dong));

  const ledger = {
    /** What every call costs, in đồng. */
    perCall: 0,
    /** Of the month, in đồng. */
    budget: null as number | null,
    /** "block": no call is answered once the budget is used up. */
    enforcement: "warn" as MonthlyUsage["enforcement"],
    /** Calls show in no sum until `bookAll`. */
    booksLate: false,

    bookAll() {
      for (const call of calls) call.booked = true;
    },

    charge(jobId: string, skillId: string, input: unknown, output: unknown) {
      const usage = {
        inputTokens: tokensOf(input),
        outputTokens: tokensOf(output),
        cacheWriteTokens: 0,
        cacheReadTokens: 0,
      };
      calls.push({ jobId, skillId, usage, price: ledger.perCall, booked: !ledger.booksLate });
      return { usage, amount: money(ledger.perCall) };
    },

    isBlocked: (): boolean => ledger.enforcement === "block" && remaining() === 0,

    jobUsage: (jobId: string): JobUsage => ({ jobId, ...totalsOf(booked().filter((call) => call.jobId === jobId)) }),

    monthlyUsage(): MonthlyUsage {
      const { budget, enforcement } = ledger;
      const share = budget ? spent() / budget : null;
      const totals = totalsOf(booked());
      const bySkill = Map.groupBy(booked(), (call) => call.skillId);
      return {
        monthStart: `${new Date().toISOString().slice(0, 7)}-01T00:00:00.000Z`,
        totals,
        budget: moneyOrNull(budget),
        enforcement,
        level: share === null || share < NEAR_SHARE ? "ok" : share < 1 ? "near" : "over",
        ratio: share === null ? null : (share * 100).toFixed(2),
        remaining: moneyOrNull(remaining()),
        bySkill: Array.from(bySkill, ([skillId, calls]) => ({ skillId, ...totalsOf(calls) })),
        byDevice: totals.calls > 0 ? [{ ...DEVICE, ...totals }] : [],
      };
    },

    estimate({ steps }: CostEstimateRequest): CostEstimate {
      const price = steps.reduce((sum, step) => sum + step.calls * ledger.perCall, 0);
      const [upper, left] = [price * (1 + ESTIMATE_SPREAD), remaining()];
      return {
        lower: money(price * (1 - ESTIMATE_SPREAD)),
        upper: money(upper),
        budgetRemaining: moneyOrNull(left),
        overBudget: left !== null && upper > left,
      };
    },
  };
  return ledger;
}
export type Ledger = ReturnType<typeof Ledger>;
