import type { DeckCheckWindow } from "../host/shell-services.ts";
import type { OpenHiddenWindow } from "./hidden-window.ts";

/** A window for a deck page that may hang. It belongs to whoever opened it. */
export const openDeckCheckWindow = (open: OpenHiddenWindow) => async (): Promise<DeckCheckWindow> => {
  const window = await open({ width: 1600, height: 900 });
  return {
    load: (path) => window.loadFile(path),
    evaluate: window.evaluate,
    crash: window.crash,
    destroy: window.destroy,
  };
};
