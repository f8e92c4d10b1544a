import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { DeckFrameMessage } from "#core/teach/deck-frame.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { DeckFrame, type DeckFrameHandle } from "./DeckFrame.tsx";
import type { FramePage } from "./use-deck-frame-url.ts";
import type { Runaway } from "./use-runaway.ts";

/** Keeps a page of the deck on the slide `index`, counted from 0, and tells when the teacher turns to another in it. */
export function SlideStage<Page extends FramePage>({
  page,
  failed,
  index,
  count,
  editor,
  runaway,
  onSlide,
  onMessage,
  onLeft,
}: {
  page: Page | null;
  failed: boolean;
  index: number;
  count: number;
  /** The editor shows its slides whole, also those that cannot be edited. An outdated page has another deck's texts. */
  editor?: { editable: boolean; isOutdated: (page: Page) => boolean };
  runaway: Runaway;
  onSlide: (index: number) => void;
  /** `places` are the slides that may have been in sight when the frame last had the focus. */
  onMessage?: (message: DeckFrameMessage, from: Page, places: readonly number[]) => void;
  onLeft: () => void;
}) {
  const frame = useRef<DeckFrameHandle<Page>>(null);
  /** The page that the teacher sees. */
  const [front, setFront] = useState<Page>();
  /** The slide that it is believed to show, and the one before, which a slow frame has not left yet. */
  const places = useRef([index]);
  /** The same for when it last had the focus. What the teacher typed then may arrive after she has left. */
  const touched = useRef<readonly number[]>([]);
  const isShown = (n: number) => n === places.current[0];
  const noteTurn = (to: number) => {
    if (!isShown(to)) places.current = [to, places.current[0]!];
  };

  useEffect(() => {
    if (front && !isShown(index)) frame.current?.post({ lx: "go", n: index }, front);
    noteTurn(index);
  });

  const mayEdit = (page?: Page) => !!page && !!editor?.editable && !editor.isOutdated(page);
  const isFrontEditable = mayEdit(front);
  const allowEditing = useEffectEvent((on: boolean) => front && frame.current?.post({ lx: "sua", on }, front));
  useEffect(() => allowEditing(isFrontEditable), [isFrontEditable]);

  function prepare(page: Page) {
    frame.current?.post({ lx: "go", n: index }, page);
    frame.current?.post({ lx: "sua", on: mayEdit(page) }, page);
    if (editor) frame.current?.post({ lx: "hien-giai" }, page);
  }

  function receive(message: DeckFrameMessage, from: Page, hasFocus: boolean) {
    if (hasFocus) touched.current = places.current;
    if (message.lx !== "slide") return onMessage?.(message, from, touched.current);
    if (isShown(message.n) || message.n >= count) return;
    // A slide's script can turn too, but only the teacher presses a key or the mouse before it.
    if (!navigator.userActivation.isActive) return frame.current?.post({ lx: "go", n: index }, from);
    noteTurn(message.n);
    onSlide(message.n);
  }

  return (
    <div className="lx-slide-stage" aria-busy={(front && editor?.editable && !isFrontEditable && !failed) || undefined}>
      {page ? (
        <DeckFrame
          ref={frame}
          page={page}
          title={`Slide ${index + 1}`}
          edited={editor !== undefined}
          runaway={runaway}
          onMessage={receive}
          onLeft={onLeft}
          onLoad={() => prepare(page)}
          onFront={(page) => {
            setFront(page);
            prepare(page);
          }}
        />
      ) : (
        failed && <p>{teachTexts.deckFrameFailed}</p>
      )}
    </div>
  );
}
