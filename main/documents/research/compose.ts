/** How research reports join the application. */
import { RESEARCH_COMMANDS } from "#core/assistant/research.ts";
import { onDemand } from "../../host/on-demand.ts";
import type { ResearchNeeds } from "./commands.ts";

export function composeResearch(needs: ResearchNeeds) {
  // An answer's own file is saved like any other export.
  const { saveAnswerFile: _, ...contract } = RESEARCH_COMMANDS;
  return onDemand(contract, async () => ({ handlers: (await import("./commands.ts")).researchCommands(needs) }));
}
