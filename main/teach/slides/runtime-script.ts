/** The slide runtime as the text that Vite has built from `runtime/`. */
import { readFileSync } from "node:fs";
import { builtPage } from "../../host/built-pages.ts";

let script: string | undefined;

/** Declares `lxRuntime`, which holds the exports of `runtime/main.ts`. */
export function runtimeScript() {
  script ??= readFileSync(builtPage("slides/runtime.js"), "utf8");
  return script;
}
