/** How research reports join the application. */
import { RESEARCH_COMMANDS } from "#core/assistant/research.ts";
import { onDemand } from "../../host/on-demand.ts";
import type { ResearchNeeds } from "./commands.ts";

export function composeResearch(
  needs: Pick<ResearchNeeds, "core"> & { sourceServices(): Promise<Pick<ResearchNeeds, "documents">> },
) {
  // An answer's own file is saved like any other export.
  const { saveAnswerFile: _, ...contract } = RESEARCH_COMMANDS;
  return onDemand(contract, async () => {
    const { researchCommands } = await import("./commands.ts");
    const { documents } = await needs.sourceServices();
    return { handlers: researchCommands({ core: needs.core, documents }) };
  });
}
