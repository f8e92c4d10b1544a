/** Packs running text into units of a handy size, with its tables and figures set apart. */
import { CHUNK_MAX_CHARS, CHUNK_MERGE_BELOW_CHARS, type ChunkUnit } from "#core/documents/chunk.ts";
import type { DocumentBlock } from "#core/documents/reading.ts";
import { clipLabel } from "../structure/sections.ts";
import type { ChunkPlan } from "./records.ts";
import { type Run, takesMore, unitOf } from "./run.ts";
import { tableUnits } from "./tables.ts";

interface FlowRules {
  /** What should stay together; and how such a group comes apart when it is too long. */
  group(blocks: DocumentBlock[]): DocumentBlock[][];
  /**
   * Asked only for a group of several blocks over the limit. If it returns a single piece, the
   * group falls apart into its blocks.
   */
  split(group: DocumentBlock[]): DocumentBlock[][];
  unit(blocks: DocumentBlock[]): ChunkUnit;
  /**
   * Gets the blocks of a finished unit, which may come from several groups.
   */
  label(blocks: DocumentBlock[]): string | null;
}

const singly = (blocks: DocumentBlock[]) => blocks.map((block) => [block]);

/**
 * Headings do not count, so a heading with two list items is a list; a heading alone is a passage.
 */
function passageOrList(blocks: DocumentBlock[]) {
  const body = blocks.filter(({ type }) => type !== "heading");
  return body.length > 0 && body.every(({ type }) => type === "list_item") ? "list" : "passage";
}

const isCaption = (block?: DocumentBlock) => block?.type === "caption";
/**
 * Asks for a number after the word, so that a table's caption is not taken for that of a figure.
 */
const isFigureCaption = (block?: DocumentBlock) =>
  isCaption(block) && /^(?:Hình|Sơ đồ|Biểu đồ)\s+\d/.test(block!.text.trim());

export function flowUnits(
  run: Run,
  blocks: readonly DocumentBlock[],
  rules: FlowRules = { group: singly, split: singly, unit: passageOrList, label: () => run.label },
) {
  const units: ChunkPlan[][] = [];
  const pending: DocumentBlock[] = [];
  // Empties pending as it packs. It has to run before a table or figure is added, or the text in
  // front would end up behind it.
  const flush = () => units.push(packGroups(run, rules.group(pending.splice(0)), rules));
  for (let at = 0; at < blocks.length; at++) {
    const block = blocks[at]!;
    if (block.type === "table") {
      const tables = [block];
      // Takes the parts of a table that runs on, as long as each names the one directly before it.
      // This moves at forward, so the loop does not meet them again.
      while (blocks[at + 1]?.type === "table" && blocks[at + 1]!.continuesFrom === blocks[at]!.id)
        tables.push(blocks[++at]!);
      // The caption above wins over the one below. It leaves pending before the flush, otherwise
      // it would also appear in the running text.
      const caption = isCaption(pending.at(-1)) ? pending.pop() : isCaption(blocks[at + 1]) ? blocks[++at] : undefined;
      flush();
      units.push(tableUnits(run, tables, caption));
    } else if (block.type === "figure" && run.document.genre === "textbook") {
      // Here the caption below comes first, the reverse of a table. In other genres a figure is
      // packed like any block.
      const caption = isFigureCaption(blocks[at + 1])
        ? blocks[++at]
        : isFigureCaption(pending.at(-1))
          ? pending.pop()
          : undefined;
      flush();
      units.push([figureUnit(run, block, caption)]);
    } else {
      pending.push(block);
    }
  }
  flush();
  return units.flat();
}

function figureUnit(run: Run, figure: DocumentBlock, caption: DocumentBlock | undefined) {
  // Without a label from the document, the caption up to its first full stop or colon serves: "Sơ
  // đồ 2: Chu trình" gives "Sơ đồ 2".
  const label =
    run.document.nodeLabel(caption ?? figure) ?? (caption ? clipLabel(caption.text.split(/[.:]/)[0]!) : run.label);
  const blocks = caption ? [caption, figure].sort((a, b) => a.order - b.order) : [figure];
  return unitOf(run, "figure", label, blocks);
}

/** A single block is never cut, however long it is. */
function packGroups(run: Run, groups: DocumentBlock[][], rules: FlowRules) {
  const units: ChunkPlan[] = [];
  let open: DocumentBlock[] = [];
  let openSize = 0;
  function close() {
    if (open.length > 0) units.push({ ...unitOf(run, rules.unit(open), rules.label(open), open), flow: true });
    open = [];
  }
  function add(group: DocumentBlock[]) {
    const size = run.document.sizeOf(group);
    if (size > CHUNK_MAX_CHARS && group.length > 1) {
      const pieces = rules.split(group);
      // The first piece may still join the open unit. In the test "4. Gồm:" goes with clauses 2
      // and 3, and its points a and b each stand alone. The recursion ends at single blocks.
      for (const piece of pieces.length > 1 ? pieces : singly(group)) add(piece);
      // Closes, so that the next group does not join the tail of one that was split.
      return close();
    }
    if (!takesMore(openSize, openSize + 1 + size)) close();
    // The 1 counts the separator between two texts. close() leaves openSize as it was, so a newly
    // opened unit counts from its own size.
    openSize = open.length > 0 ? openSize + 1 + size : size;
    open.push(...group);
  }
  for (const group of groups) add(group);
  close();
  return units;
}

/** A scrap of running text, such as a lone heading, joins the unit before it, else the one after it. */
export function mergeSmallUnits({ document }: Run, units: readonly ChunkPlan[]) {
  function joined(host: ChunkPlan | undefined, scrap: ChunkPlan, side: "behind" | "before") {
    if (!host) return undefined;
    const blocks = side === "behind" ? [...host.blocks, ...scrap.blocks] : [...scrap.blocks, ...host.blocks];
    // A list that takes in other text is no longer purely a list and becomes a passage. Label,
    // rows and flow stay those of the host.
    const unit = host.flow && host.unit === "list" && scrap.unit !== "list" ? "passage" : host.unit;
    return document.sizeOf(blocks, host.rows) <= CHUNK_MAX_CHARS ? { ...host, unit, blocks } : undefined;
  }

  const merged: ChunkPlan[] = [];
  for (let at = 0; at < units.length; at++) {
    const unit = units[at]!;
    // Tables and figures are not packed from flow, so they can take in a scrap but are never one
    // themselves.
    const isScrap = unit.flow && document.sizeOf(unit.blocks, unit.rows) < CHUNK_MERGE_BELOW_CHARS;
    // Looks at the merged result, not at the original unit, so several scraps in a row can gather
    // in one host as long as it fits the limit.
    const withPrevious = isScrap && joined(merged.at(-1), unit, "behind");
    const withNext = isScrap && !withPrevious && joined(units[at + 1], unit, "before");
    if (withPrevious) merged.pop();
    // The next unit has been absorbed; without this step its blocks would appear twice.
    if (withNext) at++;
    merged.push(withPrevious || withNext || unit);
  }
  return merged;
}
