/** The small value types that every record is made of, whichever two processes exchange it. */
import { z } from "zod";

/** Any 8-4-4-4-12 hexadecimal text, whatever its version and variant bits. */
export const Uuid = z.string().regex(/^[0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}$/);
export type Uuid = z.infer<typeof Uuid>;

const TIMESTAMP_PATTERN = /^\d{4}-\d\d-\d\dT(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d+)?Z$/;

/** An instant as ISO-8601 text in UTC, ending in Z. */
export const Timestamp = z.string().refine((text) => TIMESTAMP_PATTERN.test(text) && isCalendarDate(text.slice(0, 10)));
export type Timestamp = z.infer<typeof Timestamp>;

/** A day that its month does not have would become one of the next month. */
const isCalendarDate = (date: string) => new Date(`${date}T00:00:00Z`).getUTCDate() === Number(date.slice(8));

export const Count = z.int().min(0);
export type Count = z.infer<typeof Count>;

export const PositiveInt = z.int().min(1);
export type PositiveInt = z.infer<typeof PositiveInt>;

/** Counts the edits of an artifact version; an edit names the revision it starts from. */
export const Revision = PositiveInt;
export type Revision = z.infer<typeof Revision>;

export const Sha256Hex = z.string().regex(/^[0-9a-f]{64}$/);
export type Sha256Hex = z.infer<typeof Sha256Hex>;

/** Fingerprints, passage stamps and error references. */
export const Hex8 = z.string().regex(/^[0-9a-f]{8}$/);
export type Hex8 = z.infer<typeof Hex8>;

/** An AI job, an assistant call, or the nonce of a regeneration. */
export const JobId = z.string().regex(/^[A-Za-z0-9_-]{8,64}$/);
export type JobId = z.infer<typeof JobId>;

export const SkillId = z.string().regex(/^[a-z0-9]+([.-][a-z0-9]+)*$/);
export type SkillId = z.infer<typeof SkillId>;

/** An error code kept as text where it is not tied to one list. */
export const ErrorCodeText = z.string().regex(/^[A-Z_]{1,40}$/);
export type ErrorCodeText = z.infer<typeof ErrorCodeText>;

/** Vietnamese đồng with exactly six decimals. */
export const MoneyAmount = z.string().regex(/^\d{1,14}\.\d{6}$/);
export type MoneyAmount = z.infer<typeof MoneyAmount>;

export const TokenUsage = z.strictObject({
  inputTokens: Count,
  outputTokens: Count,
  cacheWriteTokens: Count,
  cacheReadTokens: Count,
});
export type TokenUsage = z.infer<typeof TokenUsage>;

export const NO_USAGE: TokenUsage = { inputTokens: 0, outputTokens: 0, cacheWriteTokens: 0, cacheReadTokens: 0 };

/** Vietnam time is UTC plus 7 hours, without daylight saving. */
export const VIETNAM_OFFSET_MS = 25_200_000;

/** The calendar date of an instant in Vietnam, as YYYY-MM-DD. */
export const toVietnamDate = (instant: Date) =>
  new Date(instant.getTime() + VIETNAM_OFFSET_MS).toISOString().slice(0, 10);

/** An object of JSON, as opposed to a list or a plain value. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
