/** The second step of a deck: its slides, whose texts are edited where they stand. */
import "../../artifact/PreviewCheckExport.css";
import "./SlideEditor.css";
import { useEffect, useEffectEvent, useState } from "react";
import type { DeckFrameMessage } from "#core/teach/deck-frame.ts";
import type { Slide } from "#core/teach/slide.ts";
import type { DeckView } from "#core/teach/view.ts";
import { setDeckEditApplier } from "../../assistant/deck-edit-applier.ts";
import { Button } from "../../kit/Button.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { IconButton } from "../../kit/IconButton.tsx";
import { Infotip } from "../../kit/Infotip.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { isJobRunning } from "../../screens/jobs/job-status.ts";
import { bringIntoView, hasOpenDialog } from "../../shell/focus.ts";
import { isTypedIntoField } from "../../shell/key-guards.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { slideCheckSummary } from "../../texts/teach-violations.ts";
import { selectedSlideNumber } from "../view.ts";
import { Presenter } from "./Presenter.tsx";
import { SlideFontNotice } from "./SlideFontNotice.tsx";
import { SlideStage } from "./SlideStage.tsx";
import { isEditable, useSlideEdits } from "./slide-edits.ts";
import { type FramePage, useDeckFrameUrl } from "./use-deck-frame-url.ts";
import { useRunaway } from "./use-runaway.ts";

type Editor = {
  view: DeckView;
  /** Counted from 1, like what `onSelect` is told. */
  selected: number | undefined;
  onSelect: (n: number) => void;
  /** The route asks for the presenter. */
  present: boolean;
  onPresentOpened: () => void;
};

/** With the number of times that the deck had been rewritten when the page was made. */
type EditorPage = FramePage & { rewrites: number };

/**
 * `Slides` relies on this check: it reads the current slide without a test for none.
 */
export const SlideEditor = (editor: Editor) =>
  editor.view.model.slides.length > 0 ? <Slides {...editor} /> : <EmptyState sentence={teachTexts.noSlides} />;

function Slides({ view, selected, onSelect, present, onPresentOpened }: Editor) {
  const { slides, giaoDien } = view.model;
  // From here on slides are counted from 0; `pick` adds the 1 back for `onSelect`. A `selected` of
  // 3 that is accepted as it is gives index 2.
  const index = selectedSlideNumber(selected, slides.length) - 1;
  const slide = slides[index]!;
  const pick = (index: number) => onSelect(index + 1);

  const { edits, latest, rewrites, isSaving, canUndo, status } = useSlideEdits(view);
  // The applier is registered for as long as these `edits` are in use. The cleanup withdraws it,
  // so that no proposal is applied through an editor that has gone.
  useEffect(() => {
    setDeckEditApplier(edits.applyDeckProposal, edits.saved);
    return () => setDeckEditApplier(null);
  }, [edits]);

  const runaway = useRunaway(view);
  // A new page replaces the shown one only between edits and saves, and never one that a save has outdated.
  const { page, failed, reload } = useDeckFrameUrl(
    view,
    "sua",
    () => ({ start: index, still: runaway.still }),
    view.deXuat?.id,
  );
  // The page handed to the stage. It lags behind `page`, which may be newer but has to wait until
  // it is `ready`.
  const [shown, setShown] = useState<EditorPage | null>(null);
  // True between the frame's two "dang-sua" messages, and holds back any new page meanwhile.
  const [frameEditing, setFrameEditing] = useState(false);
  // Both parts must match: a page made at revision 4 is out of date once the latest is 5, though
  // the version is the same.
  const isUpToDate = page?.versionId === latest.id && page.revision === latest.revision;
  // Becomes null again as soon as the page is shown, since the addresses are then equal. That
  // keeps the effect below from showing it twice.
  const ready = isUpToDate && !frameEditing && !isSaving && page.url !== shown?.url ? page : null;
  // The teacher may have turned on while the page was being made. A page that starts on slide 2
  // when the index is now 4 is not shown, and another is asked for. As an effect event this reads
  // the current index without making each turn run the effect.
  const showReadyPage = useEffectEvent((page: FramePage) =>
    page.start === index ? setShown({ ...page, rewrites }) : reload(),
  );
  useEffect(() => {
    if (ready) showReadyPage(ready);
  }, [ready]);

  const editable = isEditable(view);
  // Compares what the page was stamped with when shown against the present state. A save that does
  // not raise `rewrites` leaves the page valid.
  const isOutdated = (page: EditorPage) => page.rewrites !== rewrites || page.proposalId !== view.deXuat?.id;

  function receive(message: DeckFrameMessage, from: EditorPage, places: readonly number[]) {
    // A slide's script can post these too: only what is typed on a slide in sight is the teacher's, wherever it ends.
    if (message.lx === "dang-go" && places.some((n) => slides[n]?.id === message.id)) edits.noteTyping(message);
    if (message.lx === "text") edits.saveTyping();
    if (message.lx === "dang-sua") {
      // The page in which the teacher begins to type stays, and one that was to replace it is given up.
      if (message.on) setShown(from);
      // Turning this off is what lets a waiting page become `ready`.
      setFrameEditing(message.on);
      edits.noteTyping(null);
    }
    if (message.lx === "qua-dai") edits.tellTooLong();
  }

  // Null means closed. The start may be 0, so it has to be compared with null and not tested for
  // truth.
  const [presenterStart, setPresenterStart] = useState<number | null>(null);
  function openPresenter() {
    // The frame tells of the end of an edit only after the press that has ended it.
    edits.saveTyping();
    // If the presenter is already open, its start is kept: opening again does not move it to the
    // editor's slide.
    setPresenterStart(presenterStart ?? index);
  }
  const presentForRoute = useEffectEvent(() => {
    openPresenter();
    onPresentOpened();
  });
  // Depends on `present` alone, so other renders do not open the presenter again while the flag
  // stays set.
  useEffect(() => {
    if (present) presentForRoute();
  }, [present]);
  useEditorKeys({ undo: edits.undoSlideEdit, present: openPresenter });

  // Gives a pager button its state and action. On the first slide `slides[-1]` is undefined, so
  // the button for going back is marked disabled. `aria-disabled` does not stop a click by itself,
  // hence the second test in `onClick`.
  const turnTo = (to: number) => ({
    "aria-disabled": !slides[to],
    onClick: () => slides[to] && pick(to),
  });
  // Null for a slide that is in order, which leaves out the pill and the last part of the label.
  // An unwritten slide reads differently while a job is still running.
  const stateText = ({ kiemTra }: Slide) =>
    ({
      dat: null,
      can_xem: teachTexts.slideToReview,
      chua_viet: isJobRunning(view) ? teachTexts.slideWriting : teachTexts.slideNotWritten,
    })[kiemTra.trangThai];
  // The third slide, titled "A" and in order, gives "3 · A"; an empty title is dropped together
  // with its separator.
  const slidePickLabel = (slide: Slide, n: number) => [n, slide.tieuDe, stateText(slide)].filter(Boolean).join(" · ");
  const needsLook = slide.kiemTra.trangThai === "can_xem";

  return (
    <section className="lx-preview lx-preview--deck lx-slides" aria-label="Các slide">
      <div className="lx-preview__bar">
        <div className="lx-preview__pager">
          <IconButton icon="chevron-left" label={teachTexts.slidePrev} {...turnTo(index - 1)} />
          <span>{teachTexts.slideAt(index + 1, slides.length)}</span>
          <IconButton icon="chevron-right" label={teachTexts.slideNext} {...turnTo(index + 1)} />
        </div>
        <p className="lx-preview__name ui-cut" title={slide.tieuDe}>
          {slide.tieuDe}
        </p>
        {stateText(slide) && <Pill tone={needsLook ? "warn" : "neutral"}>{stateText(slide)}</Pill>}
        {needsLook && slide.kiemTra.loi.length > 0 && (
          <Infotip side="bottom" text={slideCheckSummary(slide.kiemTra.loi)} />
        )}
        {view.deXuat && <Pill tone="info">{teachTexts.proposal}</Pill>}
        <p role="status">{status}</p>
        <div className="lx-preview__actions">
          {!view.readOnly && (
            <>
              <Infotip side="bottom" text={teachTexts.pictureTip} />
              <Button
                variant="secondary"
                size="sm"
                leftIcon="history"
                aria-disabled={!canUndo || !editable}
                onClick={edits.undoSlideEdit}
              >
                {teachTexts.undo}
              </Button>
            </>
          )}
          <Button size="sm" leftIcon="play" aria-keyshortcuts="F5" onClick={openPresenter}>
            {teachTexts.present}
          </Button>
        </div>
      </div>
      <SlideFontNotice slides={slides} look={giaoDien} />
      <div className="lx-preview__body">
        <SlideStage
          page={shown}
          failed={failed}
          index={index}
          count={slides.length}
          editor={{ editable, isOutdated }}
          runaway={runaway}
          onSlide={pick}
          onMessage={receive}
          onLeft={() => {
            // The typing is saved first, while it is still noted, because the page that left can
            // no longer send its "text" message.
            edits.saveTyping();
            // Nor can that page report the end of an edit. Without this reset `ready` would stay
            // null, and the page from `reload` would never be shown.
            setFrameEditing(false);
            reload();
          }}
        />
      </div>
      <ol className="lx-preview__places">
        {slides.map((each, place) => (
          <li key={each.id}>
            <button
              ref={place === index ? bringIntoView : undefined}
              type="button"
              title={each.tieuDe}
              aria-label={slidePickLabel(each, place + 1)}
              aria-current={place === index || undefined}
              data-check={each.kiemTra.trangThai}
              onClick={() => pick(place)}
            >
              {place + 1}
            </button>
          </li>
        ))}
      </ol>
      {presenterStart !== null && (
        <Presenter
          view={view}
          start={presenterStart}
          runaway={runaway}
          onExit={(n) => {
            setPresenterStart(null);
            // The number told may lie past the end of the deck as it is now: 9 in a deck of 8
            // slides becomes 7, the last index.
            pick(Math.min(n, slides.length - 1));
          }}
        />
      )}
    </section>
  );
}

/** Ctrl+Z or Cmd+Z, and F5. Keys that are pressed inside the frame never come here. */
function useEditorKeys({ undo, present }: { undo: () => void; present: () => void }) {
  // An effect event, so the listener that is added once still calls the `undo` and `present` of
  // the latest render.
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event;
    // Lower case lets Z count with Caps Lock on. Shift is left out, and inside a text field the
    // field keeps its own undo.
    const undoes =
      key.toLowerCase() === "z" && (ctrlKey || metaKey) && !shiftKey && !altKey && !isTypedIntoField(event);
    if (!undoes && key !== "F5") return;
    // Comes before the dialog test on purpose: with a dialog open, F5 does nothing here, but it
    // must not reload the window either.
    event.preventDefault();
    if (!hasOpenDialog()) (undoes ? undo : present)();
  });
  // The wrapper gives adding and removing the same function, without which the listener would stay
  // after unmounting.
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    addEventListener("keydown", listener);
    return () => removeEventListener("keydown", listener);
  }, []);
}
