/*
 * The blocks of one section are shown in full, next to an outline from which the section is
 * chosen. The choice is the only state: contentSelection turns it and the view into the current
 * entry and its blocks, and the summary is looked up by that entry's id. Each block gets a line on
 * its origin and is drawn as a paragraph or a table. The unresolved references below belong to the
 * whole document and do not change with the choice.
 */
import "./SourceContentTab.css";
import { useId, useMemo, useState } from "react";
import type { BlockView, DocumentView } from "#core/documents/view.ts";
import { NOTES_PATH } from "#core/documents/vocabulary.ts";
import { EmptyState } from "../../../kit/EmptyState.tsx";
import { blockKindLabels } from "../../../texts/document-labels.ts";
import { sourceTexts } from "../../../texts/source-texts.ts";
import { viewerBusyTargets } from "../blocks.ts";
import { isReadWithTex, SourceText } from "../SourceText.tsx";
import { Outline, OutlineEntry } from "./Outline.tsx";
import { contentSelection, sectionName } from "./selection.ts";

/** The text as it was read, a section at a time, each block with where it came from. */
export function SourceContentTab({ view }: { view: DocumentView }) {
  // Null until an entry is clicked; the highlighting and the column's key follow `current`, not
  // this.
  const [chosen, setChosen] = useState<string | null>(null);
  const { hasFrontMatter, current, blocks } = useMemo(() => contentSelection(view, chosen), [view, chosen]);
  // Tells a section without blocks from a document in which no text was found, which get different
  // sentences.
  const hasText = view.blocks.length > 0;
  // Front matter has no section record, so it gets no summary. Trimming turns a summary of mere
  // spaces into an empty one, which is not drawn.
  const summary = view.sections.find(({ id }) => id === current)?.summary?.trim();
  const titleId = useId();
  // When level is left out, as for front matter, OutlineEntry falls back to 1.
  const entry = (id: string, name: string, level?: number) => (
    <OutlineEntry key={id} name={name} level={level} isCurrent={id === current} onChoose={() => setChosen(id)} />
  );
  return (
    <>
      <Outline note={view.sections.length === 0 && hasText && sourceTexts.noOutline}>
        {hasFrontMatter && entry(viewerBusyTargets.frontMatter, sourceTexts.frontMatter)}
        {view.sections.map((section) => entry(section.id, sectionName(section), section.level))}
      </Outline>
      {/* A new one for each section, which is then read from its top. */}
      <div key={current} className="lx-viewer__column lx-content">
        <section aria-labelledby={titleId}>
          <h3 id={titleId}>{sourceTexts.content}</h3>
          {summary && <SectionSummary summary={summary} />}
          {blocks.length === 0 && <EmptyState sentence={hasText ? sourceTexts.noBlocks : sourceTexts.nothingRead} />}
          {blocks.map((block) => (
            <div key={block.id} className="lx-content__block" data-type={block.type}>
              <p className="lx-content__source">{sourceLine(block)}</p>
              <SourceTable block={block} />
            </div>
          ))}
        </section>
        <References {...view} />
      </div>
    </>
  );
}

/**
 * Parts that are empty or false are filtered out before joining, so no separator is left dangling.
 * Slide notes are named as such whatever the block's type.
 */
const sourceLine = ({ sectionPath, docxPath, type, pageNo, continuesFrom }: BlockView) =>
  [
    sectionPath,
    docxPath === NOTES_PATH ? sourceTexts.slideNotes : blockKindLabels[type],
    sourceTexts.page(pageNo),
    continuesFrom && sourceTexts.continued,
  ]
    .filter(Boolean)
    .join(" · ");

function SectionSummary({ summary }: { summary: string }) {
  // The first line is the gist and the rest are joined with spaces: “a\nb\nc” gives “a” and “b c”.
  // A single line leaves no keywords, and their paragraph is omitted.
  const [gist, ...keywords] = summary.split("\n");
  return (
    <aside className="lx-content__summary">
      <h4>Tóm tắt mục</h4>
      <p>{gist}</p>
      {keywords.length > 0 && <p className="lx-content__keywords">{keywords.join(" ")}</p>}
    </aside>
  );
}

/** A block without cells is its text. */
function SourceTable({ block: { text, cells, source } }: { block: BlockView }) {
  const readable = (words: string) => <SourceText text={words} hasFormulas={isReadWithTex(source)} />;
  if (!cells?.length) return <p className="lx-content__text">{readable(text)}</p>;
  // A Map keeps insertion order, so sorting first puts the rows in order and the cells in order
  // within them. Cells at (1,0), (0,1), (0,0) become row 0 with columns 0 and 1, then row 1.
  // toSorted leaves the view's own array untouched.
  const rows = Map.groupBy(
    cells.toSorted((a, b) => a.row - b.row || a.col - b.col),
    ({ row }) => row,
  );
  return (
    <div className="lx-content__table">
      <table>
        <tbody>
          {[...rows].map(([row, own]) => (
            <tr key={row}>
              {own.map(({ col, header, rowSpan, colSpan, text }) => {
                const Cell = header ? "th" : "td";
                return (
                  <Cell key={col} rowSpan={rowSpan} colSpan={colSpan}>
                    {readable(text)}
                  </Cell>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The sentence that nothing is unresolved needs at least one block; a document without blocks gets
 * just the heading.
 */
function References({ unresolved, blocks }: DocumentView) {
  const titleId = useId();
  return (
    <section className="lx-content__references" aria-labelledby={titleId}>
      <h3 id={titleId}>{sourceTexts.unresolved}</h3>
      {unresolved.length === 0 && blocks.length > 0 && <p>{sourceTexts.noUnresolved}</p>}
      <ul>
        {unresolved.map(({ target, sectionPath }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: one block may name the same thing twice.
          <li key={index}>
            <strong>{target}</strong>
            {sectionPath && ` · ${sectionPath}`}
          </li>
        ))}
      </ul>
    </section>
  );
}
