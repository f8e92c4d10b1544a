import { useEffect, useRef } from "react";
import type { DeckFrameMessage } from "#core/teach/deck-frame.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { DeckFrame, type DeckFrameHandle } from "./DeckFrame.tsx";
import type { FramePage } from "./use-deck-frame-url.ts";

/** Keeps a page of the deck on the slide `index`, counted from 0, and tells when the teacher turns to another in it. */
export function SlideStage({
  page,
  failed,
  index,
  count,
  editable = false,
  onSlide,
  onMessage,
  onLeft,
}: {
  page: FramePage | null;
  failed: boolean;
  index: number;
  count: number;
  editable?: boolean;
  onSlide: (index: number) => void;
  onMessage?: (message: DeckFrameMessage) => void;
  onLeft: () => void;
}) {
  const frame = useRef<DeckFrameHandle>(null);
  /** The slide that the frame is believed to show. */
  const frameIndex = useRef(index);

  function turnPage() {
    if (frameIndex.current !== index) frame.current?.post({ lx: "go", n: index });
    frameIndex.current = index;
  }
  useEffect(turnPage);
  useEffect(() => frame.current?.post({ lx: "sua", on: editable }), [editable]);

  function receive(message: DeckFrameMessage) {
    if (message.lx !== "slide") return onMessage?.(message);
    if (message.n === frameIndex.current || message.n >= count) return;
    frameIndex.current = message.n;
    onSlide(message.n);
  }

  return (
    <div className="lx-slide-stage">
      {page ? (
        <DeckFrame
          ref={frame}
          url={page.url}
          title={`Slide ${index + 1}`}
          onMessage={receive}
          onLeft={onLeft}
          onLoad={() => {
            frameIndex.current = page.start;
            turnPage();
            frame.current?.post({ lx: "sua", on: editable });
          }}
        />
      ) : (
        failed && <p>{teachTexts.deckFrameFailed}</p>
      )}
    </div>
  );
}
