import { join } from "node:path";
import { build, type Rolldown } from "vite";

/** One script that leaves what the module exports under `name`. */
export async function bundle(file: string, name: string) {
  const output = (await build({
    configFile: false,
    logLevel: "error",
    define: { "process.env.NODE_ENV": '"production"' },
    build: { write: false, lib: { entry: join(import.meta.dirname, file), formats: ["iife"], name } },
  })) as Rolldown.RolldownOutput[];
  return `${output[0]!.output[0].code};globalThis.${name} = ${name};`;
}
