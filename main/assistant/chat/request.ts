/** Gathers what an answer may rest on (facts, passages, earlier turns) into the request for it. */
import type { ChatDocument, ContextFact, ContextItem, PassageRef } from "#core/assistant/context.ts";
import { CONTEXT_MAX_BYTES, contextBudgetBytes } from "#core/assistant/context-budget.ts";
import type { ChatInput } from "#core/assistant/input.ts";
import { asksForWholeDocument, type WholeTextMarks } from "#core/assistant/whole-documents.ts";
import { jsonUtf8Size } from "#core/base/byte-size.ts";
import { ProjectStatus } from "#core/base/vocabularies.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import type { RetrievalResult } from "#core/documents/retrieval.ts";
import { listDocumentReadiness, noteKnownDocuments } from "#data/assistant/known-documents.ts";
import { findMessage, type MessageRecord } from "#data/assistant/messages.ts";
import { readBlockContents } from "#data/documents/look-ups.ts";
import { queryProjects } from "#data/projects/records.ts";
import { blockTextMap } from "../../documents/citations/sent-blocks.ts";
import type { RetrievalService } from "../../documents/retrieval/service.ts";
import type { AppCore } from "../../host/app-core.ts";
import { itemOf, openOverviews, overviewsItemId, projectGuide } from "../facts.ts";
import { addedDocuments, isShort, latestItem } from "./added-documents.ts";
import { documentEntries, mergeGuide, trimContextItems, trimDocuments } from "./budget.ts";
import { historyTurns, seenInHistory, withoutLockedAnswers } from "./history.ts";

export interface Question extends Pick<ChatInput, "screen" | "context" | "commands" | "kieu"> {
  /** Null on the home screen. */
  projectId: string | null;
  text: string;
  passages?: PassageRef[];
  pinned?: true;
  takenOff?: string[];
  files?: string[];
  /** The application asks, at a time that the teacher set. */
  scheduled?: true;
}

type Retrieved = { output: RetrievalResult; stale?: number; whole?: WholeTextMarks };

const NOTHING: Retrieved = {
  output: { header: [], passages: [], usedChars: 0, droppedCandidates: 0, excludedSkipped: 0 },
};

/**
 * There a question is first about what is selected, and nearly any words find passages: beyond so many bytes these give
 * way to the screen's facts.
 */
const EDITOR_SCREENS: readonly Question["screen"][] = ["exam", "lesson", "deck"];
const FOUND_PASSAGES_BYTES = CONTEXT_MAX_BYTES / 4;

/** `earlier` are the messages of the conversation before the question. */
export function Requests(
  core: AppCore,
  retrieval: RetrievalService,
  question: Question,
  earlier: readonly MessageRecord[],
) {
  const { db } = core.store;
  const { projectId, text, screen, commands, kieu, pinned, takenOff = [], files = [], scheduled } = question;
  /** With attaching off, nothing of a document goes unless the teacher has added it here or pinned passages of it. */
  const attaches = scheduled || core.machineSettings().assistantAutoContext;
  const passages = attaches || pinned ? (question.passages ?? []) : passagesInFiles();
  const wantsWhole = asksForWholeDocument(text, kieu);
  /** Read once: by the time of a second attempt, this question is the last one. */
  const { added = [], latest } =
    projectId !== null && (wantsWhole || files.length > 0) && !scheduled
      ? addedDocuments(db(), projectId, text, files)
      : {};
  const readByNow = projectId === null ? [] : listDocumentReadiness(db(), projectId).filter(({ waits }) => !waits);

  function passagesInFiles() {
    const found = projectId === null || files.length === 0 ? [] : retrieval.preview(projectId, text).passages;
    return found
      .filter(({ documentId }) => files.includes(documentId))
      .map(({ chunkId, stamp }) => ({ id: chunkId, stamp }));
  }

  const isAttached = (documentId: string) =>
    attaches || files.includes(documentId) || passages.some(({ id }) => documentIdOf(id) === documentId);

  const mayTellOf = (documentId: string) =>
    !takenOff.some((id) => documentIdOf(id) === documentId) && isAttached(documentId);

  /** Outside a project nobody vouches for a block. */
  const lockedAmong = (blockIds: string[]) =>
    projectId === null || blockIds.length === 0 ? new Set(blockIds) : retrieval.lockedBlocks(projectId, blockIds);

  function retrieve(): Retrieved {
    if (projectId === null) return NOTHING;
    const choices = {
      pinned,
      added: added.filter(isAttached),
      onlyAdded: !attaches || latest?.hasText === false,
      takenOff,
    };
    const whole = wantsWhole ? retrieval.wholeForAssistant(projectId, passages, choices) : NOTHING;
    if (whole.output.passages.length > 0) return whole;
    // However the question is worded, it may be about the file that was sent with it.
    const short = pinned ? [] : files.filter((id) => isShort(db(), id));
    const inFull = retrieval.wholeForAssistant(projectId, [], { added: short, onlyAdded: true, takenOff });
    const others = passages.filter(({ id }) => !inFull.whole.has(documentIdOf(id)));
    const { output, stale } = retrieval.forAssistant(projectId, others);
    const header = [...inFull.output.header, ...output.header];
    const found = [...inFull.output.passages, ...output.passages];
    return { output: { ...output, header, passages: found }, stale, whole: inFull.whole };
  }

  function withoutAiOffProjects(items: readonly ContextItem[]) {
    const off = ProjectStatus.options.flatMap((status) => queryProjects(db(), { status, aiOff: true }).rows);
    return items.filter((item) => !off.some(({ id }) => item.id === `project.${id}`));
  }

  const overviewsNow = () => (projectId === null ? [] : openOverviews(db(), projectId, lockedAmong, mayTellOf));
  const isOverviews = ({ id }: ContextItem) => projectId !== null && id === overviewsItemId(projectId);

  /** While the answer is written, a block may be locked, or a new reading may give its id to another text. */
  function citableLater(sent: ReadonlyMap<string, string>) {
    const blockIds = [...sent.keys()];
    const then = readBlockContents(db(), blockIds);
    return () => {
      const [locked, now] = [lockedAmong(blockIds), readBlockContents(db(), blockIds)];
      return new Map([...sent].filter(([id]) => !locked.has(id) && now.get(id) === then.get(id)));
    };
  }

  /** `itemsBeside` chooses the context items, knowing the documents that they have to share the budget with. */
  function assemble(
    before: readonly MessageRecord[],
    overviews: ReturnType<typeof overviewsNow>,
    itemsBeside: (entries: ChatDocument[]) => { items: ContextItem[]; trimmedTo: number | null },
  ) {
    const { output, whole, stale = 0 } = retrieve();
    const entries = documentEntries(output, whole);
    const { items, trimmedTo } = itemsBeside(entries);
    const { documents, dropped } = trimDocuments(items, entries);
    const history = withoutLockedAnswers(before, lockedAmong);
    const input: ChatInput = {
      message: text,
      screen,
      context: items,
      history: historyTurns(history),
      commands,
      ...(documents.length > 0 && { documents }),
      ...(kieu && { kieu }),
      suggest: true,
      tep: true,
      hoi: true,
    };
    const passagesDropped = dropped + stale + output.droppedCandidates;
    const { sent, carried } = blocksSent(output, documents);
    const told = items.find(isOverviews)?.facts.map((fact) => fact.text);
    const summarised = overviews.flatMap((each) => (told?.includes(each.text) ? each.blockIds : []));
    return {
      input,
      carried: new Set([...carried, ...summarised, ...seenInHistory(history)]),
      citable: citableLater(sent),
      contextTrimmedTo: trimmedTo,
      passagesDropped,
    };
  }

  return {
    first() {
      const overviews = overviewsNow();
      const guide =
        projectId === null
          ? []
          : projectGuide(
              db(),
              projectId,
              overviews.map((each) => each.text),
            );
      const justAdded =
        latest && !pinned && isAttached(latest.id) && !takenOff.includes(latest.id) ? latestItem(latest) : [];
      const items = withoutAiOffProjects(mergeGuide(question.context, [...justAdded, ...guide]));
      const mostClaimed = !pinned && EDITOR_SCREENS.includes(screen) ? FOUND_PASSAGES_BYTES : Infinity;
      return assemble(earlier, overviews, (entries) => {
        const claimed = Math.min(mostClaimed, entries.length > 0 ? jsonUtf8Size(entries) : 0);
        return trimContextItems(items, claimed, contextBudgetBytes(entries));
      });
    },
    /** After a wait, in which the teacher may have locked what the first request carried. */
    again(previous: ChatInput) {
      const overviews = overviewsNow();
      const isOpen = (fact: ContextFact) => overviews.some((each) => each.text === fact.text);
      const items = withoutAiOffProjects(previous.context).flatMap((item) =>
        isOverviews(item) ? itemOf(item.id, item.label, item.facts.filter(isOpen)) : item,
      );
      // A new reading may have given other ids to what the earlier answers saw.
      const before = earlier.flatMap(({ id }) => findMessage(db(), id) ?? []);
      return assemble(before, overviews, () => ({ items, trimmedTo: null }));
    },
    /** Until then a document stays new: a question that failed or was stopped will be sent again. */
    noteAnswered() {
      const known = readByNow.map(({ id }) => id);
      if (projectId !== null && !scheduled) noteKnownDocuments(db(), projectId, known, core.clock());
    },
  };
}
export type Requests = ReturnType<typeof Requests>;
export type ChatRequest = ReturnType<Requests["first"]>;

/** `sent`: the text of each block that can be cited. `carried`: every block of which something leaves the machine. */
function blocksSent({ header, passages }: RetrievalResult, documents: readonly ChatDocument[]) {
  const chunkIds = new Set(documents.flatMap((document) => document.passages.map(({ id }) => id)));
  const kept = passages.filter(({ chunkId }) => chunkIds.has(chunkId));
  const outlines = header.filter(({ documentId }) => documents.some(({ id }) => id === documentId));
  return {
    sent: blockTextMap(kept),
    carried: new Set([
      ...kept.flatMap(({ blockIds, pathBlocks }) => [...blockIds, ...pathBlocks]),
      ...outlines.flatMap(({ outlineBlocks }) => outlineBlocks),
    ]),
  };
}
