/** Checks the fields of an input record together, for the writes that take many. */
import type { z } from "zod";
import { InvalidInputError } from "./errors.ts";

/** The record as its schema reads it. A refusal names every bad field once, in the order of the schema. */
export function parseRecord<Output>(schema: z.ZodType<Output>, record: unknown): Output {
  const checked = schema.safeParse(record);
  if (checked.success) return checked.data;
  throw new InvalidInputError([...new Set(checked.error.issues.map((issue) => String(issue.path[0])))]);
}
