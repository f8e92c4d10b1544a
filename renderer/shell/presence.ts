/** Whether the teacher is at the window. What moves only to catch the eye rests meanwhile, and with it the processor. */
import { useEffect, useState } from "react";

const AWAY_AFTER_MS = 15_000;
const SIGNS_OF_LIFE = ["pointermove", "pointerdown", "wheel", "keydown", "focus"];

/** False while the window has no focus or nothing has been done for a while; true again at the next movement. */
export function useIsTeacherPresent() {
  const [isPresent, setPresent] = useState(() => document.hasFocus());
  useEffect(() => {
    const leave = () => setPresent(false);
    let timer = setTimeout(leave, AWAY_AFTER_MS);
    function notice() {
      setPresent(document.hasFocus());
      clearTimeout(timer);
      timer = setTimeout(leave, AWAY_AFTER_MS);
    }

    const listening = new AbortController();
    const { signal } = listening;
    for (const type of SIGNS_OF_LIFE) addEventListener(type, notice, { capture: true, passive: true, signal });
    addEventListener("blur", leave, { signal });
    return () => {
      listening.abort();
      clearTimeout(timer);
    };
  }, []);
  return isPresent;
}
