/** The commands that show how a document was cut, mark what the AI must not read, and try a search. */
import { wrapCommands } from "../../host/command-host.ts";
import type { RetrievalService } from "./service.ts";

export const retrievalCommands = ({ retrieval }: { retrieval: RetrievalService }) =>
  wrapCommands({
    getDocumentPassages: ({ documentId }) => retrieval.passages(documentId),
    setDocumentGenre: ({ documentId, genre }) => retrieval.setGenre(documentId, genre),
    setNotForAi: ({ documentId, targetId, excluded }) => retrieval.setNotForAi(documentId, targetId, excluded),
    tryRetrieve: ({ projectId, query }) => retrieval.tryRetrieve(projectId, query),
    previewDocumentContext: ({ projectId, query }) => retrieval.preview(projectId, query),
  });
