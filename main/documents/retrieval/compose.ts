/**
 * Joins the cutting and searching of documents to the application; a start with nothing to cut does not load them. They
 * are started and stopped together with the other work on documents.
 */
import { RETRIEVAL_COMMANDS } from "#core/documents/retrieval-commands.ts";
import { listDocumentsToChunk } from "#data/documents/chunks.ts";
import type { AppCore } from "../../host/app-core.ts";
import { recordDiag } from "../../host/diagnostics.ts";
import { onDemand } from "../../host/on-demand.ts";
import { retrievalCommands } from "./commands.ts";
import type { RetrievalService } from "./service.ts";

export function composeRetrieval({ core }: { core: AppCore }) {
  let loaded: RetrievalService | undefined;
  const { services, commands } = onDemand(RETRIEVAL_COMMANDS, async () => {
    const retrieval = (await import("./service.ts")).RetrievalService({ core });
    loaded = retrieval;
    return { retrieval, handlers: retrievalCommands({ retrieval }) };
  });
  const service = async () => (await services()).retrieval;

  async function sweep() {
    try {
      if (listDocumentsToChunk(core.store.db()).length > 0) await (await service()).sweep();
    } catch (error) {
      recordDiag(core, { area: "documents", step: "sweep", error });
    }
  }

  return {
    service,
    commands,
    sweep,
    stopProject: (projectId: string) => loaded?.stopProject(projectId),
    stopAll: () => loaded?.stopAll(),
  };
}
export type Retrieval = ReturnType<typeof composeRetrieval>;
