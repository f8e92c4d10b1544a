import { useLayoutEffect, useRef } from "react";

/** So near its end, in pixels, a log still counts as being there. */
const stickThreshold = 24;

/**
 * Keeps a log at its newest line unless the teacher has scrolled up; a new question or another conversation brings it
 * back. The result is spread on the element that scrolls, which has one child.
 */
export function useStickToEnd(conversationId: number | undefined, isAsking: boolean) {
  const ref = useRef<HTMLDivElement>(null);
  const position = useRef({ sticks: true, top: 0, conversationId, isAsking }).current;

  function follow() {
    if (!position.sticks || !ref.current) return;
    ref.current.scrollTop = ref.current.scrollHeight;
    position.top = ref.current.scrollTop;
  }

  useLayoutEffect(() => {
    if (conversationId !== position.conversationId || (isAsking && !position.isAsking)) position.sticks = true;
    Object.assign(position, { conversationId, isAsking });
    follow();
  });

  // Cards, pictures and typefaces arrive later, and a growing composer takes room away.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `follow` reads only refs
  useLayoutEffect(() => {
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(follow);
    for (const element of [ref.current!, ref.current!.firstElementChild!]) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  function onScroll() {
    const { scrollHeight, scrollTop, clientHeight } = ref.current!;
    // The log's own scrolling is told late, when more may have arrived: only a move upwards is the teacher's.
    const stays = position.sticks && scrollTop >= position.top;
    position.sticks = stays || scrollHeight - scrollTop - clientHeight <= stickThreshold;
    position.top = scrollTop;
  }

  return { ref, onScroll };
}
