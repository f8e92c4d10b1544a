/** What the services of this folder need of a window that nobody sees. The desktop shell's own fits. */
export interface HiddenWindow {
  /** Settles when the file and all that it holds have loaded. */
  loadFile(file: string, options?: { withFolder?: boolean }): Promise<void>;
  loadText(html: string): Promise<void>;
  /** The JSON value of an expression, once its promise has settled. */
  evaluate(expression: string): Promise<unknown>;
  printToPdf(): Promise<Uint8Array>;
  /** A PNG of the viewport, or of its first `width` × `height` CSS pixels. */
  capture(size?: { width: number; height: number }): Promise<Uint8Array>;
  /** Settles with the reason when the window has ended. */
  ended: Promise<string>;
  crash(): void;
  destroy(): void;
}

/** `scale` is the number of captured pixels for each CSS pixel. Each window has a storage and a process of its own. */
export type OpenHiddenWindow = (options: { width: number; height: number; scale?: number }) => Promise<HiddenWindow>;

/** How a window's calls fail when its browser stopped answering and was ended. */
export const isHang = (error: unknown) => error instanceof Error && error.name === "TimeoutError";
