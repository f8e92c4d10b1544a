/**
 * The system prompts: the Markdown files of `main/prompts/`, read once. A prompt's SHA-256 is its version, so changing
 * one byte of a file retires the answers that were cached under it.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { resourcesPath } from "../../host/build-settings.ts";

/** Those of an installed build lie in its resources. */
const promptsFolder = resourcesPath ? join(resourcesPath, "prompts") : join(import.meta.dirname, "../../prompts");

/** By file name. */
export const PROMPT_FILES: ReadonlyMap<string, string> = new Map(
  readdirSync(promptsFolder)
    .filter((file) => file.endsWith(".md"))
    .map((file) => [file, readFileSync(join(promptsFolder, file), "utf8")]),
);

export function promptText(file: string) {
  const text = PROMPT_FILES.get(file);
  if (text === undefined) throw new Error(`thiếu prompt ${file}`);
  return text;
}
