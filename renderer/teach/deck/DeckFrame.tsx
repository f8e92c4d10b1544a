/** A deck's page in a sandboxed frame, and the messages to and from it. What runs in there is not trusted. */
import "./DeckFrame.css";
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from "react";
import { DeckFrameMessage } from "#core/teach/deck-frame.ts";
import { deckFrameSource } from "#core/teach/deck-url.ts";
import { teachTexts } from "../../texts/teach-texts.ts";

type HostMessage = { lx: "go"; n: number } | { lx: "sua"; on: boolean };
export type DeckFrameHandle = { post(message: HostMessage): void };

/** A slide that leaves its page whenever it is shown would be loaded for ever. Milliseconds. */
const LEFT_AGAIN_WITHIN = 3000;

export function DeckFrame({
  ref,
  url,
  title,
  focus = false,
  onMessage,
  onLoad,
  onLeft,
}: {
  ref?: Ref<DeckFrameHandle>;
  url: string;
  title: string;
  /** The page gets the keys once it has loaded. One that hangs before that never does, and so cannot keep them. */
  focus?: boolean;
  onMessage: (message: DeckFrameMessage) => void;
  onLoad?: () => void;
  /** A slide's script has sent the frame elsewhere, and it shows the browser's error page: a new page is needed. */
  onLeft: () => void;
}) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [loaded, setLoaded] = useState<string>();
  const [left, setLeft] = useState<{ url: string; at: number }>();
  const hasLeft = left?.url === url;

  useImperativeHandle(ref, () => ({
    post(message) {
      if (!hasLeft) frame.current?.contentWindow?.postMessage(message, "*");
      else if (message.lx === "go") onLeft();
    },
  }));

  const receive = useEffectEvent(({ source, data }: MessageEvent) => {
    if (!source || source !== frame.current?.contentWindow) return;
    const message = DeckFrameMessage.safeParse(data).data;
    // A page that loads names the slide it was made for, which the teacher may have left since.
    if (message && (loaded === url || message.lx !== "slide")) onMessage(message);
  });
  useEffect(() => {
    const listener = (event: MessageEvent) => receive(event);
    addEventListener("message", listener);
    return () => removeEventListener("message", listener);
  }, []);

  function handleLoad() {
    if (loaded === url) {
      const at = performance.now();
      setLeft({ url, at });
      if (!left || at - left.at > LEFT_AGAIN_WITHIN) onLeft();
      return;
    }
    setLoaded(url);
    onLoad?.();
    if (!focus) return;
    frame.current?.focus();
    frame.current?.contentWindow?.focus();
  }

  // The page before stays on top until the new one has loaded, so that a saved edit does not flash.
  const urls = [...new Set([loaded ?? url, url])].filter((each) => each !== left?.url);
  return (
    <div className="lx-deck-frame">
      {urls.map((each) => (
        <iframe
          key={each}
          sandbox="allow-scripts"
          src={deckFrameSource(each)}
          title={title}
          {...(each === url ? { ref: frame, onLoad: handleLoad } : { inert: true })}
        />
      ))}
      {hasLeft && <p>{teachTexts.slideJsError}</p>}
    </div>
  );
}
