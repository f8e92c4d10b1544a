/** Searches the stored documents of a project. */
import type { DatabaseSync } from "node:sqlite";
import { EXPAND_ALL, FTS_ROW_LIMIT, RetrievalRequest } from "#core/documents/retrieval.ts";
import { listDocumentAnchors, listSearchableDocuments, searchChunkIndex } from "#data/documents/chunks.ts";
import { buildRetrievalContext } from "./context.ts";
import type { DocumentContext } from "./document-context.ts";
import { readDocumentName } from "./named-documents.ts";
import { fuseRanks, searchForms } from "./query.ts";
import { labelHits } from "./references.ts";

/** Searches once. The result can then be built for the AI, for the teacher, or for both. */
export function retrieveContext(
  db: DatabaseSync,
  open: (documentId: string) => DocumentContext,
  input: Omit<RetrievalRequest, "forAi">,
) {
  const request = RetrievalRequest.parse({ ...input, forAi: true });
  const { projectId, budgetChars, anchors = [], expand = EXPAND_ALL } = request;
  const documentIds = listSearchableDocuments(db, projectId).filter(
    (id) => !request.documentIds?.length || request.documentIds.includes(id),
  );
  const question = request.query?.normalize("NFC").trim() ?? "";
  const labels = labelHits(
    question,
    (patterns) => listDocumentAnchors(db, documentIds, patterns),
    (id) => readDocumentName(db, id),
  );
  const hits = documentIds.length > 0 ? fuseRanks(searchTables(db, question, { projectId, documentIds })) : [];
  const opened = new Map<string, DocumentContext>();
  const contextOf = (id: string) =>
    documentIds.includes(id) ? (opened.get(id) ?? opened.set(id, open(id)).get(id)!) : null;
  return (reader: "ai" | "teacher") =>
    buildRetrievalContext({ contextOf, labels, anchors, hits, budgetChars, expand, forAi: reader === "ai" });
}

/** The strictest form of the question that finds anything is the only one used. */
function searchTables(db: DatabaseSync, question: string, scope: { projectId: string; documentIds: string[] }) {
  const forms = searchForms(question);
  if (!forms) return [];
  for (const strictness of forms.fold.keys()) {
    const lists = (["fold", "exact"] as const).map((table) => {
      const match = forms[table][strictness];
      return match ? searchChunkIndex(db, { ...scope, table, match, limit: FTS_ROW_LIMIT }) : [];
    });
    if (lists.some((hits) => hits.length > 0)) return lists;
  }
  return [];
}
