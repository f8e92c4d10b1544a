/** Checks of what callers hand to the store. One error names every bad field. */
import type { z } from "zod";
import { InvalidInputError } from "./errors.ts";

/** Takes for each field whether it is good, and refuses all bad ones together, in this order. */
export function checkFields(fields: Record<string, boolean>) {
  const bad = Object.keys(fields).filter((name) => !fields[name]);
  if (bad.length > 0) throw new InvalidInputError(bad);
}

/** Whether the schema accepts the value: for fields kept as the caller gave them. */
export const accepts = (schema: z.ZodType, value: unknown) => schema.safeParse(value).success;

/** The value as its schema reads it. A refusal names the field alone. */
export function parseField<Output>(schema: z.ZodType<Output>, value: unknown, field: string): Output {
  const checked = schema.safeParse(value);
  if (checked.success) return checked.data;
  throw new InvalidInputError([field]);
}

/** The value as its schema reads it. A refusal names the first fault by its path below `name`: "reading.pages.3". */
export function parseInput<Output>(schema: z.ZodType<Output>, value: unknown, name: string): Output {
  const checked = schema.safeParse(value);
  if (checked.success) return checked.data;
  throw new InvalidInputError([[name, ...(checked.error.issues[0]?.path ?? [])].join(".")]);
}

/** The record as its schema reads it. A refusal names every bad field once, in the order of the schema. */
export function parseRecord<Output>(schema: z.ZodType<Output>, record: unknown): Output {
  const checked = schema.safeParse(record);
  if (checked.success) return checked.data;
  throw new InvalidInputError([...new Set(checked.error.issues.map((issue) => String(issue.path[0])))]);
}

export const matches = (pattern: RegExp, value: unknown) => typeof value === "string" && pattern.test(value);

export const isPositiveInteger = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 1;

/** Whether a list may be cut to so many rows; none given: it is not cut. */
export const isLimit = (limit: number | undefined) => limit === undefined || isPositiveInteger(limit);

export const checkLimit = (limit: number | undefined) => checkFields({ limit: isLimit(limit) });
