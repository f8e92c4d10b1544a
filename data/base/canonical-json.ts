/** One text for equal values, however their records were built: what the AI cache compares by its hash. */
import { hash } from "node:crypto";
import { InvalidInputError } from "./errors.ts";

/**
 * JSON without blanks, the members of records sorted by key in UTF-16 order. Refuses what JSON would lose in silence
 * (missing values, dates, infinite numbers), naming `field`.
 */
export function strictCanonicalJson(value: unknown, field = "input"): string {
  const ancestors = new Set<object>();
  const inside = (parent: object, write: () => string) => {
    if (ancestors.has(parent)) throw new InvalidInputError([field]);
    ancestors.add(parent);
    const written = write();
    ancestors.delete(parent);
    return written;
  };
  const write = (node: unknown): string => {
    if (node === null || typeof node === "boolean" || typeof node === "string" || Number.isFinite(node)) {
      return JSON.stringify(node);
    }
    // `Array.from` also visits the holes of a list.
    if (Array.isArray(node)) return inside(node, () => `[${Array.from(node, write).join(",")}]`);
    if (isPlainRecord(node)) {
      const members = () =>
        Object.keys(node)
          .sort()
          .map((key) => `${JSON.stringify(key)}:${write(node[key])}`);
      return inside(node, () => `{${members().join(",")}}`);
    }
    throw new InvalidInputError([field]);
  };
  return write(value);
}

function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}

export const contentHashOf = (value: unknown) => hash("sha256", strictCanonicalJson(value));
