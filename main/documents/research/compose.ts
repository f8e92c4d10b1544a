/** How research reports join the application. */
import { RESEARCH_COMMANDS } from "#core/assistant/research.ts";
import { onDemand } from "../../host/on-demand.ts";
import type { Retrieval } from "../retrieval/compose.ts";
import type { ResearchNeeds } from "./commands.ts";

export function composeResearch(
  needs: Pick<ResearchNeeds, "core"> & {
    retrieval: Pick<Retrieval, "service">;
    sourceServices(): Promise<Pick<ResearchNeeds, "documents">>;
  },
) {
  // An answer's own file is saved like any other export.
  const { saveAnswerFile: _, ...contract } = RESEARCH_COMMANDS;
  return onDemand(contract, async () => {
    const { researchCommands } = await import("./commands.ts");
    const { documents } = await needs.sourceServices();
    const retrieval = await needs.retrieval.service();
    return { handlers: researchCommands({ core: needs.core, documents, retrieval }) };
  });
}
