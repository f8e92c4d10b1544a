/** Which of the project's documents a question may draw on, and what of them goes with it. */
import { asksForWholeDocument, type WholeTextMarks } from "#core/assistant/whole-documents.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import type { RetrievalResult } from "#core/documents/retrieval.ts";
import { listDocumentReadiness, noteKnownDocuments } from "#data/assistant/known-documents.ts";
import { readTakenOff, writeTakenOff } from "#data/assistant/taken-off.ts";
import type { RetrievalService } from "../../documents/retrieval/service.ts";
import type { AppCore } from "../../host/app-core.ts";
import { addedDocuments, isShort, latestItem } from "./added-documents.ts";
import type { Question } from "./question.ts";

type Retrieved = { output: RetrievalResult; stale: number; whole: WholeTextMarks };

/** Each id is that of a document or of a chunk. */
const isPartOf = (part: string, whole: string) => part === whole || documentIdOf(part) === whole;

/**
 * What was taken off stays off until the teacher sends a question with its chip in sight: one that a button sends, or
 * that leaves before its chips are drawn, gives her no chance to take it off again.
 */
function stillTakenOff(before: readonly string[], { takenOff = [], shown = [] }: Question) {
  const isBack = (off: string) => shown.some((id) => isPartOf(id, off) || isPartOf(off, id));
  return [...new Set([...takenOff, ...before.filter((off) => !isBack(off))])];
}

export function QuestionDocuments(core: AppCore, retrieval: RetrievalService, projectId: string, question: Question) {
  const { db } = core.store;
  const { text, kieu, pinned, files = [], scheduled } = question;
  /** With attaching off, nothing of a document goes unless the teacher has added it here or pinned passages of it. */
  const attaches = scheduled || core.machineSettings().assistantAutoContext;
  const takenOff = scheduled ? [] : stillTakenOff(readTakenOff(db(), projectId), question);
  const passages = (attaches || pinned ? (question.passages ?? []) : passagesInFiles()).filter(
    ({ id }) => !takenOff.some((off) => isPartOf(id, off)),
  );
  const wantsWhole = asksForWholeDocument(text, kieu);
  /** Read once: by the time of a second attempt, this question is the last one. */
  const { added = [], latest } =
    (wantsWhole || files.length > 0) && !scheduled ? addedDocuments(db(), projectId, text, files) : {};
  const readByNow = listDocumentReadiness(db(), projectId).flatMap(({ id, waits }) => (waits ? [] : id));

  function passagesInFiles() {
    const found = files.length > 0 ? retrieval.preview(projectId, text).passages : [];
    return found
      .filter(({ documentId }) => files.includes(documentId))
      .map(({ chunkId, stamp }) => ({ id: chunkId, stamp }));
  }

  const isAttached = (documentId: string) =>
    attaches || files.includes(documentId) || passages.some(({ id }) => documentIdOf(id) === documentId);

  function inFull() {
    const onlyAdded = !attaches || latest?.hasText === false;
    const choices = { pinned, added: added.filter(isAttached), onlyAdded, takenOff };
    const asked = wantsWhole && retrieval.wholeForAssistant(projectId, passages, choices);
    if (asked && asked.whole.size > 0) return asked;
    // However the question is worded, it may be about the file that was sent with it.
    const short = pinned ? [] : files.filter((id) => isShort(db(), id));
    return retrieval.wholeForAssistant(projectId, [], { added: short, onlyAdded: true, takenOff });
  }

  return {
    /** The documents that go whole, then the passages that were kept of the others. */
    retrieve(): Retrieved {
      const { output: full, whole } = inFull();
      const others = passages.filter(({ id }) => !whole.has(documentIdOf(id)));
      const { output: found, stale } = retrieval.forAssistant(projectId, others);
      const output = {
        ...found,
        header: [...full.header, ...found.header],
        passages: [...full.passages, ...found.passages],
        droppedCandidates: full.droppedCandidates + found.droppedCandidates,
      };
      return { output, stale, whole };
    },
    /** An overview tells of all of its document. */
    mayTellOf: (documentId: string) => isAttached(documentId) && !takenOff.some((off) => isPartOf(off, documentId)),
    justAdded: latest && !pinned && isAttached(latest.id) && !takenOff.includes(latest.id) ? latestItem(latest) : [],
    noteAsked() {
      if (!scheduled) writeTakenOff(db(), projectId, takenOff, core.clock());
    },
    /** Until then a document stays new: a question that failed or was stopped will be sent again. */
    noteAnswered() {
      if (!scheduled) noteKnownDocuments(db(), projectId, readByNow, core.clock());
    },
  };
}

/** Outside a project. */
export const NO_DOCUMENTS: ReturnType<typeof QuestionDocuments> = {
  retrieve: () => ({
    output: { header: [], passages: [], usedChars: 0, droppedCandidates: 0, excludedSkipped: 0 },
    stale: 0,
    whole: new Map(),
  }),
  mayTellOf: () => false,
  justAdded: [],
  noteAsked() {},
  noteAnswered() {},
};
