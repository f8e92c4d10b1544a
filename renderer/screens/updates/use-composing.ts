import { useEffect, useState } from "react";

/** Whether an input method is in the middle of a word: what would take the focus then has to wait. */
export function useComposing() {
  const [composing, setComposing] = useState(false);
  useEffect(() => {
    const follow = (event: Event) =>
      setComposing(event.type === "compositionstart" || (event as KeyboardEvent).isComposing === true);
    // The keys too: a field that is taken away in the middle of a word never tells that the word has ended.
    const types = ["compositionstart", "compositionend", "keydown"];
    for (const type of types) document.addEventListener(type, follow, true);
    return () => {
      for (const type of types) document.removeEventListener(type, follow, true);
    };
  }, []);
  return composing;
}
