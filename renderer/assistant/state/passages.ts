/**
 * The passages of the project's documents that go with the next question. They are searched for the draft while it is
 * typed, unless the teacher has pinned some; those are searched again whenever the documents change.
 */
import type { PassageRef } from "#core/assistant/context.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import { type Passage, type RetrievalResult, WHOLE_TEXT_MAX_DOCUMENTS } from "#core/documents/retrieval.ts";
import { callCommand } from "../../shell/bridge.ts";
import type { AssistantState, AttachedDocuments, StateCell } from "./state.ts";

/** A pause in typing. */
const PREVIEW_DELAY_MS = 400;

export const passageKey = ({ chunkId, stamp }: Passage) => `${chunkId}#${stamp}`;

/** A document that was taken off stays off, whichever of its passages the draft finds next. */
export const keptPassages = ({ passages }: RetrievalResult, removed: ReadonlySet<string>) =>
  passages.filter(
    (passage) => !passage.excluded && !removed.has(passageKey(passage)) && !removed.has(passage.documentId),
  );

const sentPassageRefs = (documents: AttachedDocuments | null, removed: ReadonlySet<string>): PassageRef[] =>
  documents ? keptPassages(documents.output, removed).map(({ chunkId, stamp }) => ({ id: chunkId, stamp })) : [];

export const documentsInUse = ({ documents, attached }: AssistantState) =>
  attached || documents?.pinned ? documents : null;

const unlessEmpty = (documents: AttachedDocuments) => (documents.output.passages.length > 0 ? documents : null);

const searchableProject = ({ screen }: AssistantState) =>
  screen?.project && !screen.project.aiOff ? screen.project.id : null;

const projectToPreview = (state: AssistantState) =>
  state.attached && !state.documents?.pinned ? searchableProject(state) : null;

/** Null: the search found nothing. Undefined: it failed, and what was found before stands. */
type Found = Promise<AttachedDocuments | null | undefined>;

async function findPassages(projectId: string, query: string): Found {
  const reply = await callCommand("previewDocumentContext", { projectId, query });
  return reply.ok ? unlessEmpty({ output: reply.data, pinned: false }) : undefined;
}

/** One search for one draft: made after a pause, or at once when it is asked for. */
function Preview(projectId: string, query: string, apply: (documents: AttachedDocuments | null) => void) {
  let found: Found | undefined;
  let discarded = false;
  const timer = setTimeout(flush, PREVIEW_DELAY_MS);

  async function search() {
    const documents = await findPassages(projectId, query);
    if (documents !== undefined && !discarded) apply(documents);
    return documents;
  }

  function flush() {
    clearTimeout(timer);
    found ??= search();
    return found;
  }

  function discard() {
    clearTimeout(timer);
    discarded = true;
  }

  return { flush, discard };
}

/** Where a question is asked. A null `conversationId` is a new conversation. */
type Place = { projectId: string | null; conversationId: number | null };

export function Passages(state: StateCell) {
  /** Added from the composer, the last one first. They stay with the conversation of the next question. */
  let files: { projectId: string; conversationId?: number; ids: string[] } | undefined;
  let preview: ReturnType<typeof Preview> | undefined;
  let previewed = "";
  let documentsGeneration = 0;
  let pinnedSearch: Found | undefined;

  const unsentFiles = (projectId: string | null) =>
    files?.projectId === projectId && files.conversationId === undefined ? files.ids : [];

  function setUpPreview() {
    const { draft } = state.get();
    const projectId = projectToPreview(state.get());
    const wanted = `${documentsGeneration} ${projectId} ${draft}`;
    if (wanted === previewed) return;
    previewed = wanted;
    preview?.discard();
    preview = undefined;
    if (projectId === null) return;
    if (draft.trim() === "") state.set({ documents: null });
    else preview = Preview(projectId, draft, (found) => state.set({ documents: found }));
  }
  state.subscribe(setUpPreview);

  async function searchPinned(projectId: string, query: string) {
    const reply = await callCommand("tryRetrieve", { projectId, query });
    const found = reply.ok ? unlessEmpty({ output: reply.data.send, pinned: true, query }) : null;
    const { documents } = state.get();
    if (documents?.pinned && documents.query === query) state.set({ documents: found });
    return found;
  }

  return {
    attach: (output: RetrievalResult, query: string) =>
      state.set({ documents: unlessEmpty({ output, pinned: true, query }), removedPassages: new Set() }),

    remove: (keys: readonly string[]) =>
      state.set({ removedPassages: new Set([...state.get().removedPassages, ...keys]) }),

    addFile(projectId: string, documentId: string) {
      const ids = [...new Set([documentId, ...unsentFiles(projectId)])];
      files = { projectId, ids: ids.slice(0, WHOLE_TEXT_MAX_DOCUMENTS) };
      const isOther = (key: string) => documentIdOf(key) !== documentId;
      state.set({ removedPassages: new Set([...state.get().removedPassages].filter(isOther)) });
    },

    async documentsChanged() {
      documentsGeneration += 1;
      setUpPreview();
      const { documents } = state.get();
      const projectId = searchableProject(state.get());
      if (!documents?.pinned || !documents.query || projectId === null) return;
      const search = searchPinned(projectId, documents.query);
      pinnedSearch = search;
      await search;
      if (pinnedSearch === search) pinnedSearch = undefined;
    },

    /** Waits for the search that is due, so that a question carries the passages of its final text. */
    async forQuestion(text: string, { projectId, conversationId }: Place) {
      // Read before the wait: by its end the teacher may be in another project.
      const asked = state.get();
      // A question that a button sends was never the draft, and has no chips.
      const searchIn = text === asked.draft ? null : projectToPreview(asked);
      const inSight = searchIn ? null : documentsInUse(asked);
      const found = await (searchIn ? findPassages(searchIn, text) : (pinnedSearch ?? preview?.flush()));
      const documents = found === undefined ? inSight : found;
      const passages = sentPassageRefs(documents, asked.removedPassages);
      const takenOff = [...new Set([...asked.removedPassages].map((key) => key.split("#")[0]!))];
      const areHere = files?.projectId === projectId && (files.conversationId ?? conversationId) === conversationId;
      // In a new conversation a document's chip brings back all of it, also the passages that it does not list.
      const chips = sentPassageRefs(inSight, asked.removedPassages).map(({ id }) =>
        conversationId === null ? documentIdOf(id) : id,
      );
      const shown = [...new Set([...chips, ...unsentFiles(projectId)])];
      return {
        ...(passages.length > 0 && { passages }),
        ...(documents?.pinned && { pinned: true as const }),
        ...(takenOff.length > 0 && { takenOff }),
        ...(shown.length > 0 && { shown }),
        ...(areHere && { files: files?.ids }),
      };
    },

    /** The question went to that conversation. */
    keepFor(conversationId: number, question: { files?: string[] }) {
      if (files && files.ids === question.files) files.conversationId = conversationId;
    },

    /** Pinned passages go with one question. What was taken off a draft that is still there stays off it. */
    sent() {
      const { documents, draft } = state.get();
      state.set({
        documents: documents?.pinned ? null : documents,
        ...(draft === "" && { removedPassages: new Set() }),
      });
    },

    stop: () => preview?.discard(),
  };
}
export type Passages = ReturnType<typeof Passages>;
