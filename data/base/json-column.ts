/** Reads what the store itself wrote as JSON, perhaps in an earlier release. */
import type { SQLOutputValue } from "node:sqlite";
import type { z } from "zod";

/** The value of a JSON column, or `fallback` when the column is empty or holds what its schema no longer accepts. */
export function readJson<Value, Fallback>(
  schema: z.ZodType<Value>,
  json: SQLOutputValue | undefined,
  fallback: Fallback,
): Value | Fallback {
  if (typeof json !== "string") return fallback;
  try {
    const checked = schema.safeParse(JSON.parse(json));
    return checked.success ? checked.data : fallback;
  } catch {
    // Not JSON at all: as good as a shape that nobody knows any more.
    return fallback;
  }
}
