/** Holes in a numbering. Each is a hint that text was lost: a page not read, a heading split or mistyped. */
import type { GraphNode } from "./draft.ts";
import type { SectionEntry } from "./sections.ts";

interface NumberingGap {
  kind: string;
  /** The labels on both sides of the hole. */
  after: string;
  next: string;
  /** The block that shows the later one. */
  first: number;
}

interface Numbered {
  /** Items of one series follow each other. */
  series: string;
  kind: string;
  label: string;
  number: number;
  /** The end of a range of weeks. */
  lastNumber: number;
  block: number;
}

function numberedSection({ kind, numbering, number, depth, parent, first }: SectionEntry): Numbered[] {
  if (numbering === null || number === null) return [];
  // Articles run on through the chapters; everything else is counted among its siblings.
  const series = kind === "dieu" ? kind : `${kind} ${depth} ${parent?.index}`;
  const lastNumber = Number(/-(\d+)$/.exec(numbering)?.[1] ?? number);
  return [{ series, kind, label: numbering, number, lastNumber, block: first }];
}

function numberedCaption({ kind, label, props, evidence }: GraphNode): Numbered[] {
  if (typeof props.number !== "string") return [];
  const parts = props.number.split(".");
  const number = Number(parts.pop());
  return [{ series: `${kind} ${parts.join(".")}`, kind, label, number, lastNumber: number, block: evidence.at(-1)! }];
}

const follows = (previous: Numbered, { label, number }: Numbered) =>
  label === previous.label || number === 1 || number === previous.lastNumber + 1;

export function findNumberingGaps(sections: readonly SectionEntry[], nodes: readonly GraphNode[]): NumberingGap[] {
  const captions = (kind: GraphNode["kind"]) => nodes.filter((node) => node.kind === kind).flatMap(numberedCaption);
  const items = [...sections.flatMap(numberedSection), ...captions("table"), ...captions("figure")];
  return [...Map.groupBy(items, ({ series }) => series).values()].flatMap((series) =>
    series.slice(1).flatMap((item, place) => {
      const previous = series[place]!;
      return follows(previous, item)
        ? []
        : [{ kind: item.kind, after: previous.label, next: item.label, first: item.block }];
    }),
  );
}
