/**
 * Answers every request for the content of a project's documents: the teacher's, who sees all, and the AI's, which gets
 * nothing that is marked "not for AI" and nothing at all of a project that has AI off.
 */
import type { PassageRef } from "#core/assistant/context.ts";
import { type DocumentChoices, pickWholeDocuments } from "#core/assistant/whole-documents.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { isBlank } from "#core/base/plain-text.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import { CONTEXT_BUDGET_CHARS, EXPAND_NONE, RETRIEVAL_MAX_ANCHORS } from "#core/documents/retrieval.ts";
import type { DocumentPassages } from "#core/documents/retrieval-commands.ts";
import type { Genre } from "#core/documents/vocabulary.ts";
import { listSearchableDocuments, readDocumentChunks } from "#data/documents/chunks.ts";
import { listDocumentExclusions, setDocumentExclusion } from "#data/documents/exclusions.ts";
import { readBlockContents } from "#data/documents/look-ups.ts";
import { findDocument } from "#data/documents/records.ts";
import { findProject, findProjectOrThrow } from "#data/projects/records.ts";
import type { AppCore } from "../../host/app-core.ts";
import { holdsText } from "../chunks/coverage.ts";
import { chunkStamp } from "../chunks/records.ts";
import { emitDocuments } from "../emit.ts";
import { findActiveProject } from "../reading/import.ts";
import { emptyRetrievalResult } from "./context.ts";
import { DocumentCuts } from "./cuts.ts";
import { documentContextIndex } from "./document-context.ts";
import { documentOutline } from "./outline.ts";
import { retrieveContext } from "./search.ts";
import { DocumentSurveys } from "./surveys.ts";
import { wholeDocumentsContext } from "./whole-documents.ts";

export function RetrievalService({ core }: { core: AppCore }) {
  const { db } = core.store;
  const surveys = DocumentSurveys(db);
  const cuts = DocumentCuts(core, surveys.forget);

  const isAiOff = (projectId: string) => findProjectOrThrow(db(), projectId).aiOff;
  const search = (projectId: string, query: string) =>
    retrieveContext(db(), contextOf, { projectId, query, budgetChars: CONTEXT_BUDGET_CHARS });

  function findDocumentOrThrow(documentId: string) {
    const document = findDocument(db(), documentId);
    if (!document) throw new CodedError("DOCUMENT_NOT_FOUND");
    return document;
  }

  function findEditable(documentId: string) {
    const document = findDocumentOrThrow(documentId);
    findActiveProject(db(), document.projectId);
    return document;
  }

  function contextOf(documentId: string, options?: { whole: boolean }) {
    const document = findDocumentOrThrow(documentId);
    const { name, genre } = document;
    return documentContextIndex(db(), { documentId, name, genre: genre ?? "other", ...surveys.of(document) }, options);
  }

  /** The items of each of the project's documents; those of any other document come with null. */
  const byDocument = <Item>(projectId: string, items: readonly Item[], idOf: (item: Item) => string) =>
    [...Map.groupBy(items, (item) => documentIdOf(idOf(item)))].map(([documentId, own]) => ({
      context: findDocument(db(), documentId)?.projectId === projectId ? contextOf(documentId) : null,
      own,
    }));

  return {
    cut: cuts.cut,
    sweep: cuts.sweep,
    /** Both also forget what is kept of the documents, since these are about to be removed. */
    stopProject: (projectId: string) => cuts.stopProject(projectId).finally(surveys.clear),
    stopAll: () => cuts.stopAll().finally(surveys.clear),

    passages(documentId: string): DocumentPassages {
      const { genre, genreSource, report } = findDocumentOrThrow(documentId);
      const { chunks, excluded, hidden } = contextOf(documentId);
      return {
        documentId,
        genre,
        genreSource,
        exclusions: listDocumentExclusions(db(), documentId),
        g10: report?.g10 ?? null,
        lockedBlocks: [...excluded],
        lockedSections: [...hidden],
        passages: chunks().map(({ text, positions, keywords, questions, enrichedBy, ...row }) => ({
          ...row,
          excluded: row.blockIds.some((id) => excluded.has(id)),
        })),
      };
    },

    setGenre(documentId: string, genre: Genre) {
      const document = findEditable(documentId);
      if (document.status === "reading") throw new CodedError("JOB_RUNNING");
      const stored =
        document.genre === genre ? readDocumentChunks(db(), documentId).filter(holdsText).length : undefined;
      if (stored && document.genreSource === "user") return { changed: false, chunks: stored };
      // The same genre for a document without chunks is another try at the cut, not a choice.
      const genreSource = (stored === 0 && document.genreSource) || "user";
      const { saved, chunks } = cuts.cutDocument(document, { genre, genreSource });
      return { changed: saved, chunks };
    },

    /** The chunks stay as they are: marks take effect when passages are made. */
    setNotForAi(documentId: string, targetId: string, excluded: boolean) {
      findEditable(documentId);
      const changed = setDocumentExclusion(db(), documentId, targetId, excluded, core.clock());
      if (changed) emitDocuments(core);
      return { changed };
    },

    tryRetrieve(projectId: string, query: string) {
      const aiOff = isAiOff(projectId);
      const resultFor = search(projectId, query);
      return { ranked: resultFor("teacher"), send: aiOff ? emptyRetrievalResult() : resultFor("ai") };
    },

    preview: (projectId: string, query: string) =>
      isAiOff(projectId) || isBlank(query) ? emptyRetrievalResult() : search(projectId, query)("ai"),

    /** The passages that the teacher kept on a message. `stale` counts those that have changed since. */
    forAssistant(projectId: string, refs: readonly PassageRef[]) {
      const current = new Set<PassageRef>();
      let stale = 0;
      for (const { context, own } of isAiOff(projectId) ? [] : byDocument(projectId, refs, ({ id }) => id)) {
        for (const ref of context ? own : []) {
          const chunk = context?.chunkById.get(ref.id);
          if (chunk && chunkStamp(chunk) === ref.stamp) current.add(ref);
          else stale++;
        }
      }
      const ids = [...new Set(refs.filter((ref) => current.has(ref)).map(({ id }) => id))];
      if (ids.length === 0) return { output: emptyRetrievalResult(), stale };
      const anchors = ids.slice(0, RETRIEVAL_MAX_ANCHORS).map((id) => ({ kind: "chunk" as const, id }));
      const request = { projectId, anchors, budgetChars: CONTEXT_BUDGET_CHARS, expand: EXPAND_NONE };
      const output = retrieveContext(db(), contextOf, request)("ai");
      output.droppedCandidates += ids.length - anchors.length;
      return { output, stale };
    },

    wholeForAssistant(projectId: string, refs: readonly PassageRef[], choices: DocumentChoices = {}) {
      const readable = isAiOff(projectId) ? [] : listSearchableDocuments(db(), projectId);
      const named = refs.map(({ id }) => documentIdOf(id));
      const picked = pickWholeDocuments(named, readable, choices);
      return wholeDocumentsContext(picked.map((id) => contextOf(id, { whole: true })));
    },

    outlineForAi(projectId: string, budget: number) {
      const project = findProject(db(), projectId);
      if (!project || project.aiOff) return "";
      return documentOutline(
        listSearchableDocuments(db(), projectId).map((id) => contextOf(id)),
        budget,
      );
    },

    /** Those of the blocks that the AI may not have now: marked, gone, or never of this project. */
    lockedBlocks(projectId: string, blockIds: readonly string[]) {
      const stored = readBlockContents(db(), blockIds);
      return new Set(
        byDocument(projectId, blockIds, (id) => id).flatMap(({ context, own }) =>
          own.filter((id) => !context || !stored.has(id) || context.excluded.has(id)),
        ),
      );
    },
  };
}
export type RetrievalService = ReturnType<typeof RetrievalService>;
