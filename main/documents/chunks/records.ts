/** Turns the units that the cut forms into numbered chunks, with their text, path and place on the page. */
import { fnv1a32OfUnits } from "#core/artifact/fingerprint.ts";
import type { Chunk, ChunkPosition, ChunkUnit, RowRange } from "#core/documents/chunk.ts";
import { PATH_SEPARATOR } from "#core/documents/chunk.ts";
import type { DocumentBlock, DocumentNode } from "#core/documents/reading.ts";
import { BOX_QUALITIES, type DocumentKind, type Genre } from "#core/documents/vocabulary.ts";
import { blockTexts, joinTexts } from "../structure/block-texts.ts";
import { sectionChains } from "../structure/exam-roles.ts";
import { byId, type DocumentStructure, pathElement } from "../structure/sections.ts";

export interface DocumentToCut extends DocumentStructure {
  documentId: string;
  kind: DocumentKind;
  genre: Genre;
  nodes: readonly DocumentNode[];
}

/** A chunk before it has its number. */
export interface ChunkPlan {
  unit: ChunkUnit;
  label: string | null;
  /**
   * Becomes the chunk's sectionId. The coverage check calls a chunk misplaced when one of its
   * blocks belongs to another section.
   */
  section: string | null;
  /**
   * At least one block: building the chunk reads the leading one and the lowest and highest page.
   */
  blocks: DocumentBlock[];
  /**
   * Null when no table is divided. Otherwise from and to are both included, and the header row is
   * left out: 1 to 14 are the first fourteen body rows.
   */
  rows: RowRange[] | null;
  /** Packed from ordinary blocks, so it may be merged into a neighbour. */
  flow: boolean;
}

/** A numbered table or figure ends its own path: "Chương 2 › Bảng 3". */
export const labelInPath = ({ unit, label }: Pick<Chunk, "unit" | "label">) =>
  ["table", "table_rows", "figure"].includes(unit) && /^(?:Bảng|Hình|Sơ đồ|Biểu đồ) /.test(label ?? "") ? label : null;

/** The block whose section gives a chunk its path. */
export const leadingBlock = (blocks: readonly DocumentBlock[]) =>
  blocks.find(({ type }) => type !== "caption") ?? blocks[0];

/**
 * Drops null and empty parts, so that a section without a name leaves no double separator.
 */
export const joinPath = (elements: (string | null)[]) => elements.filter(Boolean).join(PATH_SEPARATOR);

/**
 * Ids and order follow the position in the plans, counted from 1: the first is "<documentId>:c1".
 * Plans must come in reading order, and a repaired cut can give an unchanged chunk a new id.
 */
export function buildChunks(document: DocumentToCut, plans: readonly ChunkPlan[]): Chunk[] {
  const chains = sectionChains(document);
  const known = byId(document.blocks);
  return plans.map((plan, index) => {
    const { unit, label, section, blocks, rows } = plan;
    const blockIds = blocks.map(({ id }) => id);
    const text = joinTexts(blockTexts(known, blockIds, rows));
    // Taken from the leading block's own section, not from plan.section; an unknown section leaves
    // the path to the label alone.
    const chain = chains.get(leadingBlock(blocks)!.sectionId) ?? [];
    const pages = blocks.map(({ pageNo }) => pageNo);
    return {
      id: `${document.documentId}:c${index + 1}`,
      sectionId: section,
      order: index + 1,
      unit,
      label,
      path: joinPath([...chain.map(pathElement), labelInPath(plan)]),
      text,
      chars: text.length,
      blockIds,
      rows,
      firstPage: Math.min(...pages),
      lastPage: Math.max(...pages),
      positions: chunkPositions(document.kind, blocks),
      keywords: [],
      questions: [],
      enrichedBy: null,
    };
  });
}

const chunkPositions = (kind: DocumentKind, blocks: readonly DocumentBlock[]) =>
  [...Map.groupBy(blocks, ({ pageNo }) => pageNo)].map(([page, own]): ChunkPosition => {
    // A docx position has no box; it points to the first block on the page that has a path.
    if (kind === "docx") return { page, docxPath: own.find(({ docxPath }) => docxPath !== null)?.docxPath ?? null };
    // The last quality in the order of BOX_QUALITIES that occurs among the blocks speaks for the
    // whole box. Each page must have a block whose quality is in that list.
    const quality = BOX_QUALITIES.findLast((each) => own.some(({ bboxQuality }) => bboxQuality === each))!;
    return { page, bbox: boxAround(own), quality };
  });

function boxAround(blocks: readonly DocumentBlock[]) {
  // Blocks without a box are passed over; if none has one, the position keeps its page and a null
  // box.
  const boxes = blocks.flatMap(({ bbox }) => bbox ?? []);
  if (boxes.length === 0) return null;
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  // Coordinates are fractions of the page, cut off at 1. Boxes from 0.1 to 0.4 and from 0.5 to 1.1
  // give x 0.1 and a width of 0.9.
  const right = Math.min(1, Math.max(...boxes.map((box) => box.x + box.w)));
  const bottom = Math.min(1, Math.max(...boxes.map((box) => box.y + box.h)));
  // A box that begins beyond the edge would get a negative width or height, which becomes 0.
  return { x, y, w: Math.max(0, right - x), h: Math.max(0, bottom - y) };
}

/** Changes with the chunk's content, also when its id stays: FNV-1a over whole UTF-16 units. */
export function chunkStamp({ blockIds, rows, text }: Pick<Chunk, "blockIds" | "rows" | "text">) {
  // Null rows leave the middle part empty but keep both bars, so the parts stay in their places.
  const content = `${blockIds}|${rows?.map(({ block, from, to }) => `${block}:${from}-${to}`) ?? ""}|${text}`;
  const units = new Uint16Array(content.length).map((_, at) => content.charCodeAt(at));
  // Padded to eight hex digits, so a small hash keeps its leading zeros and stamps have one
  // length.
  return fnv1a32OfUnits(units).toString(16).padStart(8, "0");
}
