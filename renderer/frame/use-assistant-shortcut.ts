/*
 * Listens for the assistant's shortcut on the whole window and turns it into a panel change, a
 * move to the home screen or just a focus request, depending on the current screen.
 */
import { useEffect, useEffectEvent } from "react";
import type { Platform } from "#core/app/session.ts";
import { useAssistant } from "../assistant/store.ts";
import { navigate } from "../shell/navigation.ts";
import { composerScreens, dockedScreens, type Route } from "../shell/routes.ts";

/** Ctrl+J, on a Mac ⌘J: leads to the assistant from every screen, and puts its panel away again. */
export function useAssistantShortcut(route: Route, platform: Platform) {
  const panel = useAssistant((store) => store.panel);
  const setPanel = useAssistant((store) => store.setPanel);
  const requestFocus = useAssistant((store) => store.requestFocus);

  // An effect event sees the latest route and panel, though the listener below is added only once.
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    // An open modal keeps the keyboard: leaving the screen from under it would lose what the
    // teacher is doing there.
    if (!isShortcut(event, platform) || document.querySelector('[aria-modal="true"]')) return;
    event.preventDefault();
    // Closing returns early, so no focus is requested for a panel that was just put away.
    if (dockedScreens.has(route.screen) && panel !== "collapsed") return setPanel("collapsed");
    if (dockedScreens.has(route.screen)) setPanel("open");
    else if (!composerScreens.has(route.screen)) navigate({ screen: "home", params: {} });
    requestFocus();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    addEventListener("keydown", listener);
    return () => removeEventListener("keydown", listener);
  }, []);
}

function isShortcut({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent, platform: Platform) {
  // The other platform's key must be up: on a Mac, Ctrl+⌘+J does nothing.
  const [held, other] = platform === "darwin" ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
  // With Caps Lock on, `key` is "J", hence the lower case.
  return key.toLowerCase() === "j" && held && !other && !altKey && !shiftKey;
}
