/*
 * The passages cut from a document are listed beside its outline, with a lock switch on each
 * section and block and, for PDFs and images, the page where the passage stands. SourcePassagesTab
 * loads the cut; Passages keeps the chosen section and the opened passage and has passageSelection
 * work out from them what is listed and which passage the page column follows. Every lock or recut
 * goes through useSourceChange, which marks its target busy, awaits the reply and then reloads the
 * cut, whether or not the command succeeded.
 */
import "./SourcePassagesTab.css";
import { type ReactNode, useId, useMemo, useRef, useState } from "react";
import type { DocumentPassages } from "#core/documents/retrieval-commands.ts";
import type { BlockView, DocumentView } from "#core/documents/view.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { classes } from "../../../kit/classes.ts";
import { EmptyState } from "../../../kit/EmptyState.tsx";
import { ErrorState } from "../../../kit/ErrorState.tsx";
import { Loading } from "../../../kit/Loading.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { useCommandQuery } from "../../../shell/use-command-query.ts";
import { appTexts } from "../../../texts/app-texts.ts";
import { passageKindLabels } from "../../../texts/document-labels.ts";
import { errorMessage } from "../../../texts/error-messages.ts";
import { sourceTexts } from "../../../texts/source-texts.ts";
import { blockPreviewText, viewerBusyTargets } from "../blocks.ts";
import { NotForAiMark, NotForAiSwitch } from "../NotForAi.tsx";
import { isReadWithTex, SourceText } from "../SourceText.tsx";
import { useSourceChange } from "../use-source-change.ts";
import { Outline, OutlineEntry } from "./Outline.tsx";
import { PassagePages } from "./PassagePages.tsx";
import { passageSelection, type ShownPassage, sectionName } from "./selection.ts";

interface TabProps {
  view: DocumentView;
  /**
   * Disables the lock switches and the recut button and shows a read-only banner.
   */
  archived: boolean;
  /**
   * The id of the block that a citation points to. It also serves as the key of Passages, so
   * another citation starts with a fresh choice of section and passage.
   */
  focusBlock?: string;
}

/** The passages that the AI is given of a document, where each stands on its page, and the locks that keep some from it. */
export function SourcePassagesTab(props: TabProps) {
  const documentId = props.view.document.id;
  const { data, error, reload } = useCommandQuery("getDocumentPassages", { documentId }, { domains: ["documents"] });
  if (error) return <ErrorState message={errorMessage(error.code, error)} onRetry={reload} />;
  return data ? <Passages key={props.focusBlock} {...props} cut={data} reload={reload} /> : <Loading />;
}

function Passages({
  view,
  archived,
  focusBlock,
  cut,
  reload,
}: TabProps & { cut: DocumentPassages; reload: () => void }) {
  const { documentId, genre, passages, g10 } = cut;
  const [section, setSection] = useState<string | null>(null);
  // Evaluated only on mount: the first passage that contains the cited block starts open, and
  // without one none does. A reload of the cut does not run it again, so it cannot override what
  // the user has opened since.
  const [opened, setOpened] = useState(
    () => passages.find(({ blockIds }) => blockIds.includes(focusBlock ?? ""))?.id ?? null,
  );
  const { isBusy, notice, change } = useSourceChange(reload);
  const { shown, onPage } = passageSelection(view, passages, { section, opened, focusBlock });
  // `marked` holds what was excluded itself, `locked` adds what is shut as a consequence. With
  // exclusions [s1] and lockedBlocks [b1], s1 is in both sets and b1 only in `locked`.
  const [marked, locked] = useMemo(
    () => [new Set(cut.exclusions), new Set([...cut.exclusions, ...cut.lockedBlocks, ...cut.lockedSections])],
    [cut],
  );
  // Only an explicit false counts. Without g10, or with a pass, an empty list gets the ordinary
  // sentence and no recut button.
  const cutFailed = passages.length === 0 && g10?.pass === false;
  const titleId = useId();

  // Once for each thing that the teacher came for: a citation's block, or the start of the chosen clause.
  const [soughtBlock] = section ? (onPage?.focus ?? []) : [focusBlock];
  // The block last scrolled to. It is a ref because noting it must not trigger another render.
  const scrolledTo = useRef<string>(undefined);
  // This function is new on every render, so React calls it again with null and then the element
  // each time. Without the comparison, the list would jump back to the block at every toggle or
  // busy change.
  function scrollToOnce(entry: HTMLElement | null) {
    if (!entry || scrolledTo.current === soughtBlock) return;
    scrolledTo.current = soughtBlock;
    entry.scrollIntoView?.({ block: "center" });
  }

  // Such a switch is on but disabled: the block has no mark of its own to remove, so the lock has
  // to be lifted where it was set.
  const isLockedFromAbove = (id: string) => locked.has(id) && !marked.has(id);
  // The position follows the loaded cut, not the click, so it moves only once the reloaded cut
  // arrives. Busy is tracked per target, which leaves the other switches usable in the meantime.
  const lock = (targetId: string, name: string) => (
    <NotForAiSwitch
      name={name}
      checked={locked.has(targetId)}
      disabled={archived || isLockedFromAbove(targetId)}
      busy={isBusy(targetId)}
      onChange={(excluded) => change(targetId, callCommand("setNotForAi", { documentId, targetId, excluded }))}
    />
  );
  // One flag for the whole document, taken from its kind. It decides both whether formulas are
  // typeset and whether a preview may be cut inside one.
  const hasFormulas = isReadWithTex(view.document.kind);
  /** A cited block is there to be read: what an answer rests on may stand at its end. */
  const textOf = (block: BlockView) =>
    blockPreviewText(block, hasFormulas, block.id === focusBlock ? Infinity : undefined);
  // A cited block is shown at full length, but its switch is still named by the short preview of
  // at most 160 characters before the ellipsis. For other blocks textOf passes undefined, which
  // selects that same default.
  const blockEntry = (block: BlockView, isFocus: boolean) => (
    <li
      key={block.id}
      ref={block.id === soughtBlock ? scrollToOnce : undefined}
      className={classes("lx-passage__block", isFocus && "lx-passage__block--focus")}
      aria-current={isFocus || undefined}
    >
      <p>
        <SourceText text={textOf(block)} hasFormulas={hasFormulas} />
      </p>
      {isLockedFromAbove(block.id) && <small>{sourceTexts.bySection}</small>}
      {lock(block.id, blockPreviewText(block))}
    </li>
  );

  // The list is keyed by section, so choosing another one starts it from the top. The page
  // column's key joins passage and section, so a page picked for one view is dropped in the next.
  // The notices' container is rendered even when empty, because a live region announces changes to
  // content within an element that is already there.
  return (
    <>
      <Outline>
        <OutlineEntry name={sourceTexts.allSections} isCurrent={!section} onChoose={() => setSection(null)} />
        {view.sections.map((each) => (
          <OutlineEntry
            key={each.id}
            name={sectionName(each)}
            level={each.level}
            isCurrent={each.id === section}
            onChoose={() => setSection(each.id)}
          >
            {lock(each.id, sectionName(each))}
          </OutlineEntry>
        ))}
      </Outline>
      <section key={section} className="lx-viewer__column lx-passages" aria-labelledby={titleId}>
        <div className="lx-passages__notices" aria-live="polite">
          {archived && <Banner tone="info">{appTexts.archivedReadOnly}</Banner>}
          {notice && <Banner tone={notice.tone}>{notice.text}</Banner>}
        </div>
        <h3 id={titleId}>{sourceTexts.passages}</h3>
        {shown.length === 0 && (
          <EmptyState
            sentence={cutFailed ? sourceTexts.cutFailed : sourceTexts.noPassages}
            action={
              cutFailed && (
                <>
                  {genre && (
                    <Button
                      disabled={archived}
                      busy={isBusy(viewerBusyTargets.recut)}
                      onClick={() =>
                        change(viewerBusyTargets.recut, callCommand("setDocumentGenre", { documentId, genre }))
                      }
                    >
                      {sourceTexts.recut}
                    </Button>
                  )}
                  {archived && <p>{sourceTexts.genreArchived}</p>}
                </>
              )
            }
          />
        )}
        <ul>
          {shown.map((each) => (
            <PassageEntry
              key={each.passage.id}
              {...each}
              onToggle={() => setOpened(each.passage.id === opened ? null : each.passage.id)}
            >
              {each.blocks.map((block) => blockEntry(block, each.focus.has(block.id)))}
            </PassageEntry>
          ))}
        </ul>
      </section>
      {(view.document.kind === "pdf" || view.document.kind === "image") && passages.length > 0 && (
        <PassagePages key={`${onPage?.passage.id}|${section}`} documentId={documentId} shown={onPage} />
      )}
    </>
  );
}

/**
 * Draws one passage and keeps no state. The parent stores a single opened id, so opening one
 * passage replaces the other, and toggling the opened one sets it to null. The block entries are
 * passed in but rendered only while open.
 */
function PassageEntry({
  passage,
  isOpen,
  onToggle,
  children,
}: ShownPassage & { onToggle: () => void; children: ReactNode }) {
  // The label is the title, with the path below it if they differ. When label is null the path
  // becomes the title and is not repeated.
  const { label, path, unit, firstPage, lastPage, chars, excluded } = passage;
  const facts = [passageKindLabels[unit], sourceTexts.pageSpan(firstPage, lastPage), sourceTexts.chars(chars)];
  return (
    <li className={classes("lx-passage", isOpen && "lx-passage--open")}>
      <div className="lx-passage__head">
        <div className="lx-passage__about">
          <strong>{label ?? path}</strong>
          <span>{facts.join(" · ")}</span>
          {excluded && <NotForAiMark />}
          {label !== null && label !== path && <p>{path}</p>}
        </div>
        <Button variant="ghost" size="sm" aria-expanded={isOpen} onClick={onToggle}>
          {isOpen ? sourceTexts.hideBlocks : sourceTexts.showBlocks}
        </Button>
      </div>
      {isOpen && <ul className="lx-passage__blocks">{children}</ul>}
    </li>
  );
}
