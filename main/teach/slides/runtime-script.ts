/** The slide runtime as the text that Vite has built from `runtime/`. */
import { readFileSync } from "node:fs";
import { join } from "node:path";

const FILE = join(import.meta.dirname, "../../../dist/slides/runtime.js");

let script: string | undefined;

/** Declares `lxRuntime`, which holds the exports of `runtime/main.ts`. */
export function runtimeScript() {
  script ??= readFileSync(FILE, "utf8");
  return script;
}
