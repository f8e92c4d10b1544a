import type { DeckCheckWindow } from "../host/shell-services.ts";
import { isHang, type OpenHiddenWindow } from "./hidden-window.ts";

/** A window for a deck page that may hang. It belongs to whoever opened it. */
export const openDeckCheckWindow = (open: OpenHiddenWindow) => async (): Promise<DeckCheckWindow> => {
  const window = await open({ width: 1600, height: 900 });
  let hasCrashed = false;
  window.ended.then((reason) => {
    hasCrashed = reason === "crashed";
  });
  /**
   * A page that used up the memory of its process, or took its browser down, has hung like any other: its call stays
   * open, and the caller's limit tells so.
   */
  const stillHanging = (error: unknown) =>
    hasCrashed || isHang(error) ? new Promise<never>(() => {}) : Promise.reject(error);
  return {
    load: (path) => window.loadFile(path).catch(stillHanging),
    evaluate: (expression) => window.evaluate(expression).catch(stillHanging),
    crash: window.crash,
    destroy: window.destroy,
  };
};
