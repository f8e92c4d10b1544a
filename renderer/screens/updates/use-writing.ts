import { useEffect, useState } from "react";

/** Whether the teacher has written in a field and not left it yet: what would take the focus then has to wait. */
export function useWriting() {
  const [field, setField] = useState<Element | null>(null);
  useEffect(() => {
    function follow({ type }: Event) {
      const { activeElement } = document;
      // What is typed on a slide, in its frame, is not heard here.
      const isWriting = type === "beforeinput" || activeElement?.tagName === "IFRAME";
      setField((held) => (isWriting || held === activeElement ? activeElement : null));
    }
    // Not as soon as the focus moves: the click that moves it has yet to press its button.
    const types = ["beforeinput", "blur", "keyup", "click"];
    for (const type of types) addEventListener(type, follow);
    return () => {
      for (const type of types) removeEventListener(type, follow);
    };
  }, []);
  return field !== null;
}
