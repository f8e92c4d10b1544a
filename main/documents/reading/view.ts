/** What the screens are shown of documents: the rows of a project's list, and one document as it was read. */
import type { DatabaseSync } from "node:sqlite";
import { CodedError } from "#core/base/coded-error.ts";
import { PATH_SEPARATOR } from "#core/documents/chunk.ts";
import type { DocumentBlock, DocumentNode, DocumentSection } from "#core/documents/reading.ts";
import type { DocumentRow, DocumentView } from "#core/documents/view.ts";
import { readDocumentOverview } from "#data/documents/overview.ts";
import { readDocumentReading } from "#data/documents/readings.ts";
import { findDocument, listDocumentsWithCounts } from "#data/documents/records.ts";
import { findProjectOrThrow } from "#data/projects/records.ts";
import { pathElement } from "../structure/sections.ts";

const documentRowView = ({ report, ...row }: ReturnType<typeof listDocumentsWithCounts>[number]): DocumentRow => ({
  ...row,
  objectsUnread: report?.objectsUnread ?? 0,
});

export function listDocumentRows(db: DatabaseSync, projectId: string) {
  findProjectOrThrow(db, projectId);
  return listDocumentsWithCounts(db, projectId).map(documentRowView);
}

/** "Bảng 2" or "Hình 1.3" by the id of a table or figure block. The parts of a table on other pages share its label. */
function nodeLabels(blocks: DocumentBlock[], nodes: DocumentNode[]) {
  const byId = new Map<string | null, DocumentBlock>(blocks.map((block) => [block.id, block]));
  const labels = new Map<string, string>();
  const isTableOrFigure = (kind?: string) => kind === "table" || kind === "figure";
  for (const { kind, props, evidence, label } of nodes) {
    if (!isTableOrFigure(kind) || props.external === true) continue;
    for (const id of evidence) if (isTableOrFigure(byId.get(id)?.type) && !labels.has(id)) labels.set(id, label);
  }
  for (const [id, label] of [...labels]) {
    const first = byId.get(id)!;
    if (first.type !== "table") continue;
    for (const link of ["continuesTo", "continuesFrom"] as const) {
      for (
        let part = byId.get(first[link]);
        part?.type === "table" && !labels.has(part.id);
        part = byId.get(part[link])
      ) {
        labels.set(part.id, label);
      }
    }
  }
  return labels;
}

/** By section id, the labels from the outermost section down. A parent stands before its children. */
function sectionPaths(sections: DocumentSection[]) {
  const paths = new Map<string | null, string[]>();
  for (const section of sections) paths.set(section.id, [...(paths.get(section.parentId) ?? []), pathElement(section)]);
  return paths;
}

export function viewDocument(db: DatabaseSync, documentId: string): DocumentView {
  const stored = findDocument(db, documentId);
  const reading = readDocumentReading(db, documentId);
  if (!stored || !reading) throw new CodedError("DOCUMENT_NOT_FOUND");
  const { projectId, status, report } = stored;
  const labels = nodeLabels(reading.blocks, reading.nodes);
  const paths = sectionPaths(reading.sections);
  const sectionOf = new Map(reading.blocks.map(({ id, sectionId }) => [id, sectionId]));
  const pathOf = (blockId: string, label?: string) =>
    [...(paths.get(sectionOf.get(blockId) ?? null) ?? []), ...(label ? [label] : [])].join(PATH_SEPARATOR);

  return {
    document: listDocumentRows(db, projectId).find(({ id }) => id === documentId)!,
    aiOff: findProjectOrThrow(db, projectId).aiOff,
    pages: reading.pages,
    sections: reading.sections.map(({ order, firstBlock, lastBlock, summaryEvidence, ...section }) => section),
    overview:
      status === "ok" || status === "ok_flagged"
        ? (readDocumentOverview(db, projectId, documentId)?.text ?? null)
        : null,
    blocks: reading.blocks.map(({ order, latex, uncertain, ...block }) => ({
      ...block,
      sectionPath: pathOf(block.id, labels.get(block.id)),
    })),
    unresolved: reading.edges.flatMap(({ kind, from, to, target }) =>
      kind === "refers_to" && to === null && target ? { blockId: from, target, sectionPath: pathOf(from) } : [],
    ),
    report,
  };
}
