/** The deck on the whole screen. The page turns its slides by itself; this holds the screen, and always has a way out. */
import "./Presenter.css";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { DeckView } from "#core/teach/view.ts";
import { IconButton } from "../../kit/IconButton.tsx";
import { isFocusLost } from "../../shell/focus.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { DeckFrame } from "./DeckFrame.tsx";
import { useDeckFrameUrl } from "./use-deck-frame-url.ts";
import type { Runaway } from "./use-runaway.ts";

/** How far each key turns. */
const SLIDES_BY_KEY: Record<string, number> = {
  ArrowRight: 1,
  ArrowDown: 1,
  PageDown: 1,
  " ": 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  PageUp: -1,
};

/** Slides are counted from 0. `onExit` is told the one on which the teacher stopped. */
export function Presenter({
  view,
  start,
  runaway,
  onExit,
}: {
  view: DeckView;
  start: number;
  runaway: Runaway;
  onExit: (n: number) => void;
}) {
  const container = useRef<HTMLDivElement>(null);
  const lastSlide = useRef(start);
  const openOn = useRef(start);
  const { page, failed, reload } = useDeckFrameUrl(view, "chieu", () => ({
    start: openOn.current,
    still: runaway.still,
  }));

  function reopen(n: number) {
    lastSlide.current = openOn.current = n;
    reload();
  }

  /** There is no page to take the keys. */
  const isGone = useRef(false);
  function turnWithoutPage({ key }: { key: string }) {
    const to = lastSlide.current + (SLIDES_BY_KEY[key] ?? Number.NaN);
    if (isGone.current && view.model.slides[to]) reopen(to);
  }

  const hasEnded = useRef(false);
  function end(n = lastSlide.current) {
    if (!hasEnded.current) onExit(n);
    hasEnded.current = true;
  }

  const [opener] = useState(() => document.activeElement as HTMLElement | null);
  const leave = useEffectEvent(() => end());
  useEffect(() => {
    const element = container.current!;
    let wasFullScreen = false;
    // On the full screen the browser keeps Escape for itself, and only tells what came of it.
    function followScreen() {
      if (document.fullscreenElement === element) wasFullScreen = true;
      else if (wasFullScreen) leave();
    }
    const handleKey = ({ key }: KeyboardEvent) => key === "Escape" && leave();
    document.addEventListener("fullscreenchange", followScreen);
    addEventListener("keydown", handleKey);
    element.focus();
    // Refused, the show covers the window. The browser ends the full screen by itself when its element goes.
    element.requestFullscreen?.().catch(() => {});
    return () => {
      document.removeEventListener("fullscreenchange", followScreen);
      removeEventListener("keydown", handleKey);
      if (isFocusLost()) opener?.focus();
    };
  }, [opener]);

  return createPortal(
    <div
      ref={container}
      className="lx-presenter"
      role="dialog"
      aria-modal="true"
      aria-label={teachTexts.present}
      tabIndex={-1}
      onKeyDown={turnWithoutPage}
      // A click beside the slide leaves the keys with the page.
      onMouseDown={(event) => event.preventDefault()}
    >
      {page && (
        <DeckFrame
          page={page}
          title={teachTexts.present}
          focus
          runaway={runaway}
          onLoad={() => {
            isGone.current = false;
            lastSlide.current = page.start;
            openOn.current = start;
          }}
          onMessage={(message) => {
            if (message.lx === "slide") lastSlide.current = message.n;
            if (message.lx === "exit") end(message.n);
          }}
          onLeft={() => reopen(lastSlide.current)}
          onGone={(n) => {
            lastSlide.current = n;
            isGone.current = true;
            container.current?.focus();
          }}
        />
      )}
      {!page && failed && <p>{teachTexts.deckFrameFailed}</p>}
      <IconButton icon="close" label="Đóng" onClick={() => end()} />
    </div>,
    document.body,
  );
}
