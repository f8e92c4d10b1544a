/** Cuts a table: whole when it is short, else into runs of rows; a row at a time where each row is a week or an outcome. */
import { sum } from "#core/base/lists.ts";
import { CHUNK_MAX_CHARS, CHUNK_MERGE_BELOW_CHARS } from "#core/documents/chunk.ts";
import type { BlockTableCell, DocumentBlock } from "#core/documents/reading.ts";
import { headerLines, rowTexts, tableChainHead, tableHeaderRows, tableRows } from "../structure/block-texts.ts";
import { clipLabel, foldWords } from "../structure/sections.ts";
import type { ChunkPlan } from "./records.ts";
import { type Run, takesMore, unitOf } from "./run.ts";

/** Rows that cannot be parted, because cells span them. `size` counts a line break for each. */
interface RowGroup {
  table: DocumentBlock;
  from: number;
  to: number;
  firstRow: readonly BlockTableCell[];
  size: number;
}

/** `tables` are the parts of one table; its first part, which has the header, may lie in an earlier run. */
export function tableUnits(run: Run, tables: DocumentBlock[], caption: DocumentBlock | undefined): ChunkPlan[] {
  const { blocks, genre, nodeLabel, sizeOf } = run.document;
  const first = tables[0]!;
  const label = nodeLabel(first) ?? run.label;
  const above = caption && caption.order < first.order ? [caption] : [];
  const below = caption && above.length === 0 ? [caption] : [];
  const whole = unitOf(run, "table", label, [...above, ...tables, ...below]);

  const head = tableChainHead(blocks, first);
  if (!head.cells?.length) return [whole];
  const headerRows = tableHeaderRows(head.cells);
  const groups = tables.flatMap((table) => rowGroups(table, table === head ? headerRows : 0));
  const header = head.cells.filter(({ row }) => row < headerRows);
  const labels = genre === "syllabus" || genre === "program" ? rowLabels(header, groups) : undefined;
  if (groups.length === 0 || (!labels && sizeOf(whole.blocks) <= CHUNK_MAX_CHARS)) return [whole];

  const headerSize = sum(headerLines(head.cells).map((line) => line.length + 1));
  const captionSize = above.length > 0 ? sizeOf(above) + 1 : 0;
  const runs = labels ? groups.map((group) => [group]) : packRows(groups, headerSize, captionSize);
  const units = runs.map((own, index): ChunkPlan => {
    const parts = Map.groupBy(own, ({ table }) => table);
    return {
      ...unitOf(run, "table_rows", labels?.[index] ?? label, [...(index === 0 ? above : []), ...parts.keys()]),
      rows: [...parts].map(([{ id }, rows]) => ({ block: id, from: rows[0]!.from, to: rows.at(-1)!.to })),
    };
  });

  if (below.length === 0) return units;
  const last = units.at(-1)!;
  const withCaption = [...last.blocks, ...below];
  return sizeOf(withCaption, last.rows) <= CHUNK_MAX_CHARS
    ? units.with(-1, { ...last, blocks: withCaption })
    : [...units, { ...unitOf(run, "passage", label, below), flow: true }];
}

function rowGroups(table: DocumentBlock, headerRows: number) {
  const groups: RowGroup[] = [];
  const all = table.cells ?? [];
  for (const { row, cells, end } of tableRows(all)) {
    if (row < headerRows) continue;
    const size = rowTexts(all).get(row)!.length + 1;
    const last = groups.at(-1);
    if (last && row <= last.to) Object.assign(last, { to: Math.max(last.to, end - 1), size: last.size + size });
    else groups.push({ table, from: row, to: end - 1, firstRow: cells, size });
  }
  return groups;
}

/** Every run pays for the header, the first also for the caption above the table. */
function packRows(groups: RowGroup[], headerSize: number, captionSize: number) {
  const runs = [{ groups: groups.slice(0, 1), size: captionSize + headerSize + groups[0]!.size - 1 }];
  for (const group of groups.slice(1)) {
    const last = runs.at(-1)!;
    if (takesMore(last.size, last.size + group.size)) {
      last.groups.push(group);
      last.size += group.size;
    } else {
      runs.push({ groups: [group], size: headerSize + group.size - 1 });
    }
  }
  const [before, last] = [runs.at(-2), runs.at(-1)!];
  const rest = sum(last.groups.map(({ size }) => size));
  if (before && last.size < CHUNK_MERGE_BELOW_CHARS && before.size + rest <= CHUNK_MAX_CHARS) {
    before.groups.push(...runs.pop()!.groups);
  }
  return runs.map((run) => run.groups);
}

/** A label for each group, or nothing when fewer than half of them have one. */
function rowLabels(header: readonly BlockTableCell[], groups: readonly RowGroup[]) {
  const columnOf = (title: RegExp) => header.find(({ text }) => title.test(foldWords(text)))?.col;
  const [weekColumn, weightColumn] = [columnOf(/^tuan$/), columnOf(/\b(?:trong so|ty le|ti le)\b/)];
  const labels = groups.map(({ firstRow }) => tableRowLabel(firstRow, weekColumn, weightColumn));
  return 2 * labels.filter(Boolean).length >= labels.length ? labels : undefined;
}

const WEEK_NUMBERS = /^\d{1,3}(?:\s*[-–]\s*\d{1,3})?$/;
const NAMED_WEEK = /^Tuần\s+(\d{1,2}(?:\s*[-–]\s*\d{1,2})?)/iu;
const OUTCOME_CODE = /^(?:CLO|PLO|PI) ?\d{1,2}(?:\.\d{1,2})*(?![\p{L}\p{N}])/u;
const COURSE_CODE = /^[A-Z]{2,6} ?\d{2,5}[A-Z]?$/;

const withoutBlanks = (text: string) => text.replace(/\s/g, "");

function tableRowLabel(row: readonly BlockTableCell[], weekColumn?: number, weightColumn?: number) {
  const cells = row.map(({ col, text }) => ({ col, text: text.trim() }));
  const textAt = (column?: number) => cells.find(({ col }) => col === column)?.text ?? "";
  if (WEEK_NUMBERS.test(textAt(weekColumn))) return `Tuần ${withoutBlanks(textAt(weekColumn))}`;

  for (const text of [textAt(0), textAt(1)]) {
    const code = OUTCOME_CODE.exec(text) ?? COURSE_CODE.exec(text);
    if (code) return clipLabel(withoutBlanks(code[0]));
    const week = NAMED_WEEK.exec(text);
    if (week) return `Tuần ${withoutBlanks(week[1]!)}`;
  }

  // A row with a weight is a piece of assessment, known by its name.
  const name = /\d/.test(textAt(weightColumn)) && cells.find(({ text }) => !/^\d{0,3}$/.test(text));
  return name ? clipLabel(name.text) : undefined;
}
