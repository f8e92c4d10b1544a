/** Turns an answer written in sections into a report that stands on its own: it quotes what it cites. */
import type { DatabaseSync } from "node:sqlite";
import type { AssistantBlock } from "#core/assistant/blocks.ts";
import { joinProse } from "#core/assistant/merge.ts";
import {
  RESEARCH_LIMITS,
  RESEARCH_TITLE_MAX,
  type ResearchReportBody,
  type ResearchSection,
  type ResearchSource,
} from "#core/assistant/research.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { CITATION_MARKERS, stripCitationMarkers } from "#core/documents/citation-markers.ts";
import { documentIdOf } from "#core/documents/reading.ts";
import { readDocumentReading } from "#data/documents/readings.ts";
import { findDocument } from "#data/documents/records.ts";
import { splitParagraphs } from "./paragraphs.ts";

/** The plan with which a long answer begins; the sections that follow say it all again. A later one is an essay's. */
const OUTLINE_SECTION = "Dàn ý";
const SOURCE_GONE = "Tài liệu đã xoá";

type SourceLookup = (blockId: string) => Omit<ResearchSource, "ma"> | null;

/** Null for an answer without a section. Sources are numbered in the order of their first citation. */
export function buildResearchReport(blocks: AssistantBlock[], lookup: SourceLookup): ResearchReportBody | null {
  const sources: ResearchSource[] = [];
  function numberOf(ma: string) {
    const known = sources.findIndex((source) => source.ma === ma);
    if (known >= 0) return known + 1;
    const { ten = SOURCE_GONE, trich = "" } = lookup(ma) ?? {};
    return sources.push({ ma, ten, trich: truncateText(trich, RESEARCH_LIMITS.quote) });
  }
  const paragraphsOf = (text: string) =>
    splitParagraphs(text)
      .map((piece) => piece.replace(CITATION_MARKERS, (_, blockId) => `[${numberOf(blockId)}]`))
      .map((piece) => stripCitationMarkers(piece).trim())
      .filter((piece) => piece !== "");

  const sections: ResearchSection[] = [];
  let open: ResearchSection | null = null;
  for (const block of joinProse(blocks)) {
    if (block.kind === "text") open?.doan.push(...paragraphsOf(block.text));
    if (block.kind !== "section") continue;
    const tieuDe = block.title.trim();
    open = tieuDe === OUTLINE_SECTION && sections.length === 0 ? null : { tieuDe, doan: [] };
    if (open) sections.push(open);
  }
  if (!sections[0]) return null;
  return {
    tieuDe: truncateText(sections[0].tieuDe, RESEARCH_TITLE_MAX),
    muc: sections,
    nguon: sources.slice(0, RESEARCH_LIMITS.sources),
  };
}

/** For one report: each document is read once, however often it is cited. */
export function citationSourceLookup(db: DatabaseSync): SourceLookup {
  const readings = new Map<string, ReturnType<typeof readDocumentReading>>();
  return (blockId) => {
    const document = findDocument(db, documentIdOf(blockId));
    if (!document) return null;
    if (!readings.has(document.id)) readings.set(document.id, readDocumentReading(db, document.id));
    const block = readings.get(document.id)?.blocks.find(({ id }) => id === blockId);
    return block ? { ten: document.name, trich: block.text } : null;
  };
}
