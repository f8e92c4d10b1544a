/** The tool "codex". It takes the prompt together with the turn, and writes its answer into a file at the end. */

import { readFile } from "node:fs/promises";
import { isBlank } from "#core/base/plain-text.ts";
import { type Dialect, failed } from "./dialect.ts";

/** Even in its read-only sandbox it would run commands and read files when an imported document tells it to. */
const WITHOUT_TOOLS = [
  "features.shell_tool=false",
  "features.unified_exec=false",
  "features.view_image=false",
  "web_search=disabled",
].flatMap((setting) => ["-c", setting]);

export const codex: Dialect = {
  helpArgs: ["exec", "--help"],
  ask: ({ system, user, answerFile }, flags) => ({
    args: [
      ...["exec", "--skip-git-repo-check", "--sandbox", "read-only", "--color", "never"],
      ...WITHOUT_TOOLS,
      ...(flags?.ephemeral ? ["--ephemeral"] : []),
      ...["--output-last-message", answerFile, "-"],
    ],
    input: `${system}\n\n---\n\n${user}`,
    async read(end) {
      const written = await readFile(answerFile, "utf8").catch(() => undefined);
      // What it printed before it failed is no answer.
      if (end.exitCode !== 0 && isBlank(written ?? "")) return failed(end);
      const text = written ?? end.stdout;
      return isBlank(text) ? failed(end, "empty") : { ok: true, text };
    },
  }),
};
