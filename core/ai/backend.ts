/** What the main process and the maker's backend service exchange besides the records of each skill. */
import { z } from "zod";
import { BACKEND_ERROR_CODES } from "../base/errors.ts";
import { Count, JobId, MoneyAmount, Sha256Hex, SkillId, Timestamp, TokenUsage, Uuid } from "../base/values.ts";
import { ModelTier, SKILL_IDS } from "./skills.ts";

/** Numbers the editions of prompts and answers that desktop and backend share; sent with every request. */
export const contractGeneration = 9;
/** The generation of a skill's base prompt and answer, which later editions replace. */
export const firstContractGeneration = 1;

export const GENERATION_HEADER = "x-lessora-contract-generation";
/** Names the job or assistant call under which the backend sums the usage. */
export const JOB_ID_HEADER = "x-lessora-job-id";

/** The body of every answer that is no success. The call was charged exactly when `usage` is there. */
export const BackendErrorBody = z.strictObject({
  code: z.enum(BACKEND_ERROR_CODES),
  message: z.string().min(1),
  fields: z.array(z.string()).optional(),
  /** Seconds; 0 says as little as no value. */
  retryAfter: Count.optional(),
  usage: TokenUsage.optional(),
  amount: MoneyAmount.nullable().optional(),
});
export type BackendErrorBody = z.infer<typeof BackendErrorBody>;

/** The answer of one skill call. `promptVersion` is the SHA-256 of the prompt that produced it. */
export const SkillResult = <Result extends z.ZodType>(result: Result) =>
  z.strictObject({ result, promptVersion: Sha256Hex, usage: TokenUsage, amount: MoneyAmount.nullable() });

/** The fields that every sum of usage has. */
export const UsageTotals = {
  calls: Count,
  inputTokens: Count,
  outputTokens: Count,
  cacheWriteTokens: Count,
  cacheReadTokens: Count,
  amount: MoneyAmount,
};

export const BUDGET_ENFORCEMENTS = ["warn", "block"] as const;
export const BUDGET_LEVELS = ["ok", "near", "over"] as const;

/** The current month of the account's unit: its school or organisation. */
export const MonthlyUsage = z.strictObject({
  monthStart: Timestamp,
  totals: z.strictObject(UsageTotals),
  budget: MoneyAmount.nullable(),
  enforcement: z.enum(BUDGET_ENFORCEMENTS),
  level: z.enum(BUDGET_LEVELS),
  /** Percent of the budget with two decimals. */
  ratio: z
    .string()
    .regex(/^\d{1,7}\.\d{2}$/)
    .nullable(),
  remaining: MoneyAmount.nullable(),
  bySkill: z.array(z.strictObject({ skillId: SkillId, ...UsageTotals })),
  byDevice: z.array(z.strictObject({ deviceId: Uuid, deviceName: z.string().min(1), ...UsageTotals })),
});
export type MonthlyUsage = z.infer<typeof MonthlyUsage>;

/** What was booked so far under one job or assistant call; `calls` 0: nothing yet. */
export const JobUsage = z.strictObject({ jobId: JobId, ...UsageTotals });
export type JobUsage = z.infer<typeof JobUsage>;

export const CostEstimateRequest = z.strictObject({
  steps: z
    .array(
      z.strictObject({
        skillId: z.string().refine((id) => SKILL_IDS.some((known) => known === id), "skill không có trong danh mục"),
        calls: z.int().min(1).max(1000),
        tier: ModelTier,
      }),
    )
    .min(1)
    .max(50),
});
export type CostEstimateRequest = z.infer<typeof CostEstimateRequest>;

export const CostEstimate = z.strictObject({
  lower: MoneyAmount.nullable(),
  upper: MoneyAmount.nullable(),
  /** Null: the unit has no budget. */
  budgetRemaining: MoneyAmount.nullable(),
  overBudget: z.boolean(),
});
export type CostEstimate = z.infer<typeof CostEstimate>;

/** By skill id: the version of the prompt that the backend answers with at present. */
export const PromptVersions = z.record(SkillId, Sha256Hex);
export type PromptVersions = z.infer<typeof PromptVersions>;
