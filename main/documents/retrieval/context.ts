/** Fills a budget with the passages that were found for a request, under a header for each of their documents. */
import { DOCUMENTS_MAX } from "#core/assistant/input.ts";
import { sum } from "#core/base/lists.ts";
import { defuseMarkers } from "#core/documents/citation-markers.ts";
import {
  HEADER_BUDGET_SHARE,
  type PassageHeader,
  RESULT_BUDGET_SHARE,
  RETRIEVAL_MAX_PASSAGES,
  type RetrievalResult,
} from "#core/documents/retrieval.ts";
import { GENRE_LABELS } from "#core/documents/vocabulary.ts";
import { type Evidence, findCandidates, type RetrievalCandidate } from "./candidates.ts";
import { type DocumentContext, documentSeenBy, type SeenDocument } from "./document-context.ts";
import { deepestThatFits, headingsDownTo } from "./headings.ts";
import { cutPassage, headingBlocks, passageText, toPassage } from "./passage.ts";

interface ContextRequest extends Evidence {
  /** Asked once for each document that gives a seed, and for no other. */
  contextOf(documentId: string): DocumentContext | null;
  forAi: boolean;
  maxPassages?: number;
}

export const emptyRetrievalResult = (): RetrievalResult => ({
  header: [],
  passages: [],
  usedChars: 0,
  droppedCandidates: 0,
  excludedSkipped: 0,
});

export function buildRetrievalContext(request: ContextRequest): RetrievalResult {
  const { contextOf, forAi, budgetChars, maxPassages = RETRIEVAL_MAX_PASSAGES } = request;
  const seen = new Map<string, SeenDocument | undefined>();
  const { candidates, excludedSkipped } = findCandidates(request, (id) => {
    const context = !seen.has(id) && contextOf(id);
    if (context !== false) seen.set(id, context ? documentSeenBy(context, forAi) : undefined);
    return seen.get(id);
  });

  const documents = [...new Set(candidates.map(({ document }) => document))];
  // The outline yields to passages that were asked for: what fitted when the teacher kept it must fit when it is sent.
  const askedFor = sum(candidates.filter(({ why }) => why === "anchor").map((each) => passageText(each).length));
  const headerRoom = Math.min(HEADER_BUDGET_SHARE * budgetChars, RESULT_BUDGET_SHARE * budgetChars - askedFor);
  const deepest = Math.max(0, ...documents.map((document) => document.deepestLevel()));
  const level = deepestThatFits(0, deepest, (each) => headersFit(documents, each, headerRoom));

  const headersSize = sum(documents.map((document) => headerSize(document, level)));
  const room = RESULT_BUDGET_SHARE * budgetChars - headersSize;
  const taken = takeWhatFits(candidates, room, maxPassages);
  const bestScore = (own: RetrievalCandidate[]) => Math.max(...own.map(({ score }) => score));
  const ranked = [...Map.groupBy(taken, ({ document }) => document)].sort(
    ([, a], [, b]) => bestScore(b) - bestScore(a),
  );
  const passages = ranked
    .flatMap(([, own]) => own.sort((a, b) => a.chunk.order - b.chunk.order))
    .map((candidate) => cutPassage(toPassage(candidate, candidate.text), room));
  return {
    header: ranked.map(([document]) => passageHeader(document, level)),
    passages,
    usedChars:
      sum(ranked.map(([document]) => headerSize(document, level))) + sum(passages.map(({ text }) => text.length)),
    droppedCandidates: candidates.length - taken.length,
    excludedSkipped,
  };
}

/** The best is taken whatever its length. Any other that does not fit leaves its room to a later, shorter one. */
function takeWhatFits(candidates: readonly RetrievalCandidate[], room: number, maxPassages: number) {
  const taken: (RetrievalCandidate & { text: string })[] = [];
  const documents = new Set<SeenDocument>();
  let used = 0;
  for (const candidate of candidates) {
    if (taken.length >= maxPassages) break;
    if (documents.size >= DOCUMENTS_MAX && !documents.has(candidate.document)) continue;
    const text = passageText(candidate);
    if (used + text.length > room && candidate !== candidates[0]) continue;
    used += text.length;
    documents.add(candidate.document);
    taken.push({ ...candidate, text });
  }
  return taken;
}

function headersFit(documents: readonly SeenDocument[], level: number, room: number) {
  let size = 0;
  for (const document of documents) {
    size += headerSize(document, level);
    if (size > room) return false;
  }
  return true;
}

const headerSize = (document: SeenDocument, level: number) =>
  document.name.length +
  GENRE_LABELS[document.genre].length +
  sum(headingsDownTo(document, level).map(({ title }) => title.length));

function passageHeader(document: SeenDocument, level: number): PassageHeader {
  const headings = headingsDownTo(document, level);
  const sections = headings.map(({ section }) => section);
  return {
    documentId: document.documentId,
    name: defuseMarkers(document.name),
    genre: document.genre,
    outline: headings.map(({ title }) => title).filter(Boolean),
    outlineBlocks: [...new Set(headingBlocks(document, sections))].sort(),
  };
}
