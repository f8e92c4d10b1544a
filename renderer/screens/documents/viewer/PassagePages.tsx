/*
 * The page images behind the shown passage are offered one at a time, with a frame over each of
 * its blocks that has a box. PassagePages derives the page from the blocks and the user's pick,
 * and PageImageView fetches that page's image and lays the frames over it. Once the image has
 * loaded, the first focused frame is scrolled into view.
 */
import "./PassagePages.css";
import { useId, useRef, useState } from "react";
import type { BlockView } from "#core/documents/view.ts";
import { Button } from "../../../kit/Button.tsx";
import { classes } from "../../../kit/classes.ts";
import { EmptyState } from "../../../kit/EmptyState.tsx";
import { ErrorState } from "../../../kit/ErrorState.tsx";
import { Loading } from "../../../kit/Loading.tsx";
import { useCommandQuery } from "../../../shell/use-command-query.ts";
import { errorMessage } from "../../../texts/error-messages.ts";
import { sourceTexts } from "../../../texts/source-texts.ts";
import { blockPreviewText, pageBoxRect } from "../blocks.ts";
import type { ShownPassage } from "./selection.ts";

/** The page on which a passage stands. A picked page lasts as long as this does: give it a new key for another view. */
export function PassagePages({ documentId, shown }: { documentId: string; shown: ShownPassage | undefined }) {
  // Stays undefined until a page button is pressed, so that the focused block can decide the first
  // page.
  const [picked, setPicked] = useState<number>();
  const { blocks = [], focus = new Set<string>() } = shown ?? {};
  // The comparison is numeric because a plain sort compares as text and would put page 10 before
  // page 9.
  const pages = [...new Set(blocks.map(({ pageNo }) => pageNo))].sort((a, b) => a - b);
  // A pick counts only while the passage has that page; then comes the page of the first focused
  // block, then the lowest page. With blocks on 4 and 5 and the focus on 5, page 5 opens until 4
  // is picked. Without blocks it is undefined and the empty state shows.
  const pageNo = pages.find((page) => page === picked) ?? blocks.find(({ id }) => focus.has(id))?.pageNo ?? pages[0];
  const titleId = useId();
  return (
    <section className="lx-viewer__column lx-pages" aria-labelledby={titleId}>
      <div className="lx-pages__head">
        <h3 id={titleId}>{sourceTexts.pagesOfPassage}</h3>
        {pages.length > 1 && (
          <fieldset aria-label={sourceTexts.pickPage}>
            {pages.map((page) => (
              <Button
                key={page}
                variant="ghost"
                size="sm"
                aria-pressed={page === pageNo}
                onClick={() => setPicked(page)}
              >
                {sourceTexts.page(page)}
              </Button>
            ))}
          </fieldset>
        )}
      </div>
      {pageNo === undefined ? (
        <EmptyState sentence={sourceTexts.openForPage} />
      ) : (
        <PageImageView
          key={pageNo}
          documentId={documentId}
          pageNo={pageNo}
          boxes={boxesOn(pageNo, blocks)}
          focus={focus}
        />
      )}
    </section>
  );
}

/**
 * Blocks without a box are dropped here, so pageBoxRect can rely on having one.
 */
const boxesOn = (pageNo: number, blocks: readonly BlockView[]) =>
  blocks.flatMap((block) =>
    block.pageNo === pageNo && block.bbox
      ? { id: block.id, bbox: block.bbox, quality: block.bboxQuality, text: blockPreviewText(block) }
      : [],
  );

/**
 * Mounted anew for each page through its key, so the retry flag and the refs never carry over to
 * another page. The hooks must stay above the early returns, since React needs the same ones on
 * every render.
 */
function PageImageView({
  documentId,
  pageNo,
  boxes,
  focus,
}: {
  documentId: string;
  pageNo: number;
  boxes: ReturnType<typeof boxesOn>;
  focus: ReadonlySet<string>;
}) {
  const { data, error, reload } = useCommandQuery("getPageImage", { documentId, pageNo }, { domains: ["documents"] });
  const [figure, firstFocusBox] = [useRef<HTMLElement>(null), useRef<SVGRectElement>(null)];
  // A ref, because it has to outlast the renders between the retry and the image's load without
  // causing one itself.
  const wasRetried = useRef(false);
  const descriptionId = useId();

  function retry() {
    wasRetried.current = true;
    reload();
  }
  if (error) return <ErrorState message={errorMessage(error.code, error)} onRetry={retry} />;
  if (!data) return <Loading />;
  if (!data.image) return <EmptyState sentence={sourceTexts.noPageImage} />;

  // Called from the image's onLoad, when the figure and the frames are mounted and their refs are
  // set.
  function showFocus() {
    // The button that had the focus is gone.
    if (wasRetried.current) figure.current?.focus();
    // The method is called only if it exists, as DOM implementations such as jsdom lack it.
    firstFocusBox.current?.scrollIntoView?.({ block: "nearest" });
  }
  const { dataUrl, width, height } = data.image;
  // SVG paints in document order, so the focused boxes are drawn last and lie on top. groupBy
  // leaves out a group without members, hence the defaults.
  const { inFocus = [], others = [] } = Object.groupBy(boxes, ({ id }) => (focus.has(id) ? "inFocus" : "others"));
  // The overlay is hidden from assistive technology, so these texts stand in for the highlighting.
  // If none is left, neither the description nor the reference to it is rendered.
  const focusTexts = inFocus.map(({ text }) => text).filter(Boolean);
  // One estimated box on the page is enough for the note, even if it is not in focus.
  const isEstimated = boxes.some(({ quality }) => quality === "aligned" || quality === "approx");
  return (
    <figure ref={figure} className="lx-page-image" tabIndex={-1}>
      <div className="lx-page-image__sheet">
        <img
          src={dataUrl}
          width={width}
          height={height}
          alt={sourceTexts.pageImageOf(pageNo)}
          aria-describedby={focusTexts.length > 0 ? descriptionId : undefined}
          onLoad={showFocus}
        />
        <svg viewBox="0 0 1000 1000" preserveAspectRatio="none" aria-hidden="true">
          {[...others, ...inFocus].map((box) => (
            <rect
              key={box.id}
              ref={box === inFocus[0] ? firstFocusBox : undefined}
              className={classes("lx-page-image__box", focus.has(box.id) && "lx-page-image__box--focus")}
              {...pageBoxRect(box.bbox, width, height)}
            />
          ))}
        </svg>
      </div>
      {focusTexts.length > 0 && (
        <p id={descriptionId} className="ui-unseen">
          {sourceTexts.pageFocusOf(focusTexts)}
        </p>
      )}
      <figcaption>
        {sourceTexts.page(pageNo)}
        {isEstimated && ` · ${sourceTexts.estimatedPosition}`}
      </figcaption>
    </figure>
  );
}
