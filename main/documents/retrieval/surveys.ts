/**
 * The two things that only a walk through a whole document can tell: how far its marks reach, and the paths of an exam's
 * options. Most documents need neither; of the others the outcome is kept, since a question is searched as it is typed.
 */
import type { DatabaseSync } from "node:sqlite";
import type { DocumentSection } from "#core/documents/reading.ts";
import { listDocumentExclusions } from "#data/documents/exclusions.ts";
import { readDocumentStructure } from "#data/documents/reading-rows.ts";
import type { DocumentRecord } from "#data/documents/records.ts";
import { sectionChains } from "../structure/exam-roles.ts";
import { exclusionClosure } from "../structure/exclusion-closure.ts";

export interface DocumentSurvey {
  /** The locked blocks and the locked sections, in reading order. */
  excluded: ReadonlySet<string>;
  hidden: ReadonlySet<string>;
  examChains?: ReadonlyMap<string | null, DocumentSection[]>;
}

const NOTHING_TO_TELL: DocumentSurvey = { excluded: new Set(), hidden: new Set() };

function survey(db: DatabaseSync, { id, genre }: DocumentRecord, exclusions: readonly string[]): DocumentSurvey {
  const structure = readDocumentStructure(db, id);
  const locked = exclusionClosure(exclusions, structure);
  const inOrder = (all: readonly { id: string }[], ids: Set<string>) =>
    new Set(all.map((piece) => piece.id).filter((each) => ids.has(each)));
  return {
    excluded: inOrder(structure.blocks, locked.blocks),
    hidden: inOrder(structure.sections, locked.sections),
    examChains: genre === "exam" ? sectionChains({ ...structure, genre }) : undefined,
  };
}

export function DocumentSurveys(db: () => DatabaseSync) {
  const kept = new Map<string, { version: string; survey: DocumentSurvey }>();
  return {
    /** The marks are read anew each time: a stale one would leak. */
    of(document: DocumentRecord) {
      const exclusions = listDocumentExclusions(db(), document.id);
      if (exclusions.length === 0 && document.genre !== "exam") return NOTHING_TO_TELL;
      const version = `${document.updatedAt} ${document.genre} ${exclusions}`;
      if (kept.get(document.id)?.version !== version)
        kept.set(document.id, { version, survey: survey(db(), document, exclusions) });
      return kept.get(document.id)!.survey;
    },
    forget: (documentId: string) => kept.delete(documentId),
    clear: () => kept.clear(),
  };
}
