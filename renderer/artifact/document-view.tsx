/** A printable document on the screen: the same elements and the same stylesheet as on the printed page. */
import "#render/document.css";
import "./document-fonts.css";
import { memo, type ReactNode, startTransition, useEffect, useState } from "react";
import type { PrintBlock, PrintDocument, PrintInline, PrintRow, Watermark } from "#core/artifact/print-document.ts";
import { FILE_PAGE, fitBlock, PAPER_PAGE, type PageMeasures, schoolMarkSize } from "#render/fit.ts";
import { classList, DRAFT_MARK, optionsClassList, svgDataUrl } from "#render/markup.ts";
import { classes } from "../kit/classes.ts";
import { inPlace } from "../kit/in-place.tsx";
import { mathSpanView } from "./math.tsx";

type Shown = {
  document: PrintDocument;
  watermark: Watermark;
  /** Set as an administrative document. */
  file?: boolean;
};

/**
 * `memo` compares by identity: a document changed in place would not be drawn again. A file loses
 * the printed footer but keeps it as its accessible name. School is tested against null, so an
 * empty name would still draw its element.
 */
const DocumentView = memo(({ document: { blocks, footer }, watermark: { draft, school }, file = false }: Shown) => (
  <div className={classes("lx-doc", file && "lx-doc-file")} role="document" aria-label={footer}>
    {school !== null && (
      <div
        className="lx-doc-wm lx-doc-wm-school"
        style={{ fontSize: `${schoolMarkSize(school)}pt` }}
        aria-hidden="true"
      >
        {school}
      </div>
    )}
    {draft && <div className="lx-doc-wm lx-doc-wm-draft">{DRAFT_MARK}</div>}
    <Blocks blocks={blocks} page={file ? FILE_PAGE : PAPER_PAGE} />
    {!file && <p className={classList(["small", "center", "muted"], "lx-doc-p")}>{footer}</p>}
  </div>
));

/**
 * A plain function without hooks, so callers can use it like any expression that gives an element.
 */
export const documentView = (shown: Shown) => <DocumentView {...shown} />;

/** More than fill the tallest window. */
const BLOCKS_AT_ONCE = 40;

/**
 * The head of a long document is shown at once. The rest follows a stretch at a time, so that a click in between waits
 * for no formula, and throws away at most one stretch of typesetting.
 */
function Blocks({ blocks, page }: { blocks: PrintBlock[]; page: PageMeasures }) {
  // The count outlives a change of document: a new one put in the same place starts with as many
  // blocks as the last had reached.
  const [count, setCount] = useState(BLOCKS_AT_ONCE);
  useEffect(() => {
    // Each new count runs the effect again until it covers the list: 130 blocks take 40, 80, 120,
    // 160. The overshoot does no harm, as `slice` stops at the end. As a transition the drawing
    // can be interrupted by more urgent updates.
    if (count < blocks.length) startTransition(() => setCount(count + BLOCKS_AT_ONCE));
  }, [count, blocks.length]);
  return inPlace(blocks.slice(0, count), (block) => <Block block={block} page={page} />);
}

/**
 * A longer slice holds the same block objects, and `page` is one of two constants, so blocks
 * already drawn are neither fitted nor typeset again when the next stretch comes.
 */
const Block = memo(({ block, page }: { block: PrintBlock; page: PageMeasures }) => blockView(fitBlock(block, page)));

function blockView(block: PrintBlock): ReactNode {
  // A kind of block without a case here would return undefined and draw nothing.
  switch (block.t) {
    case "p":
      return <p className={classList(block.cls, "lx-doc-p")}>{inlines(block.c)}</p>;
    // `head` is the number of leading rows that are headings: 1 of 5 gives one row of `th` and
    // four of `td`; 0 leaves out `thead`. Column widths are class names, so the stylesheet needs a
    // class for each width in use.
    case "table":
      return (
        <table className={classList(block.cls, "lx-doc-table")} style={{ zoom: block.scale }}>
          <colgroup>
            {inPlace(block.widths, (width) => (
              <col className={`lx-doc-w${width}`} />
            ))}
          </colgroup>
          {block.head > 0 && <thead>{rows(block.rows.slice(0, block.head), "th")}</thead>}
          <tbody>{rows(block.rows.slice(block.head), "td")}</tbody>
        </table>
      );
    case "options":
      return (
        <div className={optionsClassList(block.cols)}>
          {inPlace(block.items, (item) => (
            <div className="lx-doc-option">{inlines(item)}</div>
          ))}
        </div>
      );
    // As an image the drawing is a document of its own, so its ids and styles cannot clash with
    // those of other figures on the page.
    case "figure":
      return (
        <p className="lx-doc-figure">
          <img alt={block.alt} width={block.w} height={block.h} src={svgDataUrl(block.svg)} />
        </p>
      );
    // The kind itself ends the class name, which ties these two names to the stylesheet.
    case "rule":
    case "break":
      return <div className={`lx-doc-${block.t}`} />;
  }
}

/**
 * `|| undefined` and the test of `span` leave an attribute out where it would be empty or 1.
 */
const rows = (list: PrintRow[], Cell: "th" | "td") =>
  inPlace(list, (row) => (
    <tr className={classList(row.cls) || undefined}>
      {inPlace(row.cells, ({ cls, span, c }) => (
        <Cell className={classList(cls) || undefined} colSpan={span > 1 ? span : undefined}>
          {inlines(c)}
        </Cell>
      ))}
    </tr>
  ));

/**
 * Calls `inlineView`, which comes back here for the content of "strong" and "em", so these may
 * nest to any depth.
 */
const inlines = (list: PrintInline[]) => inPlace(list, inlineView);

function inlineView(inline: PrintInline): ReactNode {
  switch (inline.t) {
    case "text":
      return inline.s;
    case "math":
      // Without a scale, or with 0, the formula gets no wrapper.
      return inline.scale ? <span style={{ zoom: inline.scale }}>{mathSpanView(inline)}</span> : mathSpanView(inline);
    case "strong":
      return <strong>{inlines(inline.c)}</strong>;
    case "em":
      return <em>{inlines(inline.c)}</em>;
    case "br":
      return <br />;
    case "dots":
      // `n` must not be negative, or `repeat` throws.
      return <span className="lx-doc-dots">{".".repeat(inline.n)}</span>;
    case "pages":
      // The screen has no pages to count.
      return <span className="lx-doc-pages">..</span>;
  }
}
