/** A deck's page in a sandboxed frame, and the messages to and from it. What runs in there is not trusted. */
import "./DeckFrame.css";
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from "react";
import { Count } from "#core/base/values.ts";
import { DeckFrameMessage } from "#core/teach/deck-frame.ts";
import { deckFrameSource } from "#core/teach/deck-url.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { takeKeysWhileSilent } from "./silent-frame.ts";
import type { FramePage } from "./use-deck-frame-url.ts";
import type { Runaway } from "./use-runaway.ts";

/** "hien-giai" shows the explanations of all quizzes; "hoi" is answered with "san-sang". */
type HostMessage = { lx: "go"; n: number } | { lx: "sua"; on: boolean } | { lx: "hien-giai" | "hoi" };
export type DeckFrameHandle<Page> = { post(message: HostMessage, to: Page): void };

/** A slide that leaves its page whenever it is shown would be loaded for ever. Milliseconds. */
const LEFT_AGAIN_WITHIN = 3000;
/** A click that began on the replaced page ends there, and what comes of it must still be heard. Milliseconds. */
const REPLACED_PAGE_STAYS = 1000;
/** Long enough to be read by somebody who was talking to her class. Milliseconds. */
const RUNAWAY_TOLD_FOR = 12_000;

/**
 * A new `page` loads behind the one that the teacher sees, which stays live until the new one takes its place. To name
 * the earlier page again gives the new one up.
 */
export function DeckFrame<Page extends FramePage>({
  ref,
  page,
  title,
  focus = false,
  edited = false,
  runaway,
  onMessage,
  onLoad,
  onFront,
  onLeft,
  onGone,
}: {
  ref?: Ref<DeckFrameHandle<Page>>;
  page: Page;
  title: string;
  /** The page gets the keys once it has loaded, and cannot keep them when it hangs. */
  focus?: boolean;
  /** No click may be lost: a new page comes to the front only when it says that it is ready for one. */
  edited?: boolean;
  runaway: Runaway;
  onMessage: (message: DeckFrameMessage, from: Page, hasFocus: boolean) => void;
  onLoad?: () => void;
  /** Another page has come to the front. */
  onFront?: (page: Page) => void;
  /** A slide's script has sent the frame elsewhere, or the frame's process has ended: a new page is needed. */
  onLeft: () => void;
  /** The same has happened on this slide. It is told also where a new page would fare no better. */
  onGone?: (n: number) => void;
}) {
  const frames = useRef(new Map<Page, HTMLIFrameElement>());
  const loaded = useRef(new WeakSet<HTMLIFrameElement>());
  /** The slide that each page has last turned to, as told over its port: that is heard also when the slide hangs at once. */
  const shown = useRef(new WeakMap<Page, number>());
  const [{ front, replaced }, setStack] = useState<{ front?: Page; replaced?: Page }>({});
  const [left, setLeft] = useState<{ page: Page; at: number }>();
  if (page === replaced) setStack({ front: page });
  const pages = [...new Set([replaced, front, page])].filter((each): each is Page => !!each && each !== left?.page);

  const tellFront = useEffectEvent((front: Page) => onFront?.(front));
  useEffect(() => {
    if (!front) return;
    tellFront(front);
    const timer = setTimeout(() => setStack({ front }), REPLACED_PAGE_STAYS);
    return () => clearTimeout(timer);
  }, [front]);

  useEffect(() => {
    const frame = front && frames.current.get(front);
    return focus && frame ? takeKeysWhileSilent(frame) : undefined;
  }, [focus, front]);

  function post(message: HostMessage, to: Page) {
    if (to !== left?.page) frames.current.get(to)?.contentWindow?.postMessage(message, "*");
    else if (message.lx === "go" && to === page) onLeft();
  }
  useImperativeHandle(ref, () => ({ post }));

  const receive = useEffectEvent(({ source, data, ports }: MessageEvent) => {
    const from = source && pages.find((each) => frames.current.get(each)?.contentWindow === source);
    const message = DeckFrameMessage.safeParse(data).data;
    if (!from || !message) return;
    if (ports[0]) ports[0].onmessage = ({ data }) => shown.current.set(from, Count.safeParse(data).data ?? from.start);
    if (message.lx === "san-sang" && from === page && from !== front) setStack({ front: page, replaced: front });
    // By a press of the teacher's, since the frame's scripts are not allowed to take it.
    const hasFocus = document.activeElement === frames.current.get(from);
    // A page that loads names the slide it was made for, which the teacher may have left since.
    if (from === front || message.lx !== "slide") onMessage(message, from, hasFocus);
  });

  const slideOf = (each: Page) => shown.current.get(each) ?? each.start;

  function takeAway(gone: Page) {
    setLeft({ page: gone, at: performance.now() });
    if (gone === page) setStack({ front: page });
    onGone?.(slideOf(gone));
  }

  function handleLeft(gone: Page) {
    takeAway(gone);
    if (!left || performance.now() - left.at > LEFT_AGAIN_WITHIN) onLeft();
  }

  /** The page whose end is being told. */
  const [ended, setEnded] = useState<Page>();
  useEffect(() => {
    const timer = ended && setTimeout(() => setEnded(undefined), RUNAWAY_TOLD_FOR);
    return () => clearTimeout(timer);
  }, [ended]);

  const handleEnd = useEffectEvent(({ target }: Event) => {
    const gone = [front, page].find((each) => each && frames.current.get(each) === target);
    if (!gone) return;
    takeAway(gone);
    // No script was to blame, so only another slide can help.
    if (gone.still === "all") return;
    runaway.blame(gone, slideOf(gone));
    setEnded(gone);
    onLeft();
  });

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    addEventListener("message", (event) => receive(event), { signal });
    // The desktop's word that a frame's process has ended. It does not bubble.
    addEventListener("error", (event) => handleEnd(event), { signal, capture: true });
    return () => listening.abort();
  }, []);

  function handleLoad(frame: HTMLIFrameElement, arrived: Page) {
    if (loaded.current.has(frame)) return handleLeft(arrived);
    loaded.current.add(frame);
    onLoad?.();
    if (edited && front && front !== left?.page) return post({ lx: "hoi" }, arrived);
    setStack({ front: arrived });
    if (!focus) return;
    frame.focus();
    frame.contentWindow?.focus();
  }

  return (
    <div className="lx-deck-frame">
      {pages.map((each) => (
        <iframe
          key={each.url}
          ref={(frame) => void (frame ? frames.current.set(each, frame) : frames.current.delete(each))}
          sandbox="allow-scripts"
          allow="focus-without-user-activation 'none'"
          src={deckFrameSource(each.url)}
          title={title}
          onLoad={({ currentTarget }) => handleLoad(currentTarget, each)}
          {...(front && each !== front && { "aria-hidden": true, tabIndex: -1 })}
        />
      ))}
      {left?.page === page && <p>{teachTexts.slideJsError}</p>}
      {ended && runaway.still !== undefined && (
        <p className="lx-deck-frame__notice" role="alert">
          {runaway.still === "all" ? teachTexts.slidesRanAway : teachTexts.slideRanAway(runaway.still + 1)}
        </p>
      )}
    </div>
  );
}
