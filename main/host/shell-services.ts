/**
 * What the domains may ask of the desktop. The entry builds the one real `ShellServices` over `desktop/`; a test passes
 * an object with the few operations that it needs.
 */
import type { SlideTextBox } from "./slide-text-box.ts";

export interface ShellServices {
  /** Puts the text on the system's clipboard. */
  copyText(text: string): Promise<void>;
  /** Ends this process in order and starts the application again. */
  relaunch(): void;
  /** All that the windows' browsers have kept is removed as soon as they have ended, also when that is by a crash. */
  discardWindowData(): void;
  /** Ends the windows' browsers, and opens the main window again on its first page. */
  renewWindows(): Promise<void>;
  /** The chosen path, or null when the teacher cancelled. Starts in the Documents folder. */
  showSaveDialog(options: { defaultName: string; filterName: string; extensions: string[] }): Promise<string | null>;
  /** The one existing file that was chosen, or null. */
  showOpenDialog(options: { filterName: string; extensions: string[] }): Promise<string | null>;
  showItemInFolder(path: string): void;
  /**
   * Prints an HTML file with its own CSS page size and its backgrounds. `ready` is an expression that the page answers
   * with its number of pages once it is laid out; without it, or with another answer, `pages` is null.
   */
  printToPdf(path: string, options?: { ready?: string }): Promise<{ pdf: Uint8Array; pages: number | null }>;
  /** Photographs the first `count` slides of a deck page, each as a PNG of 1920 × 1080 without its measured texts. */
  captureSlides(path: string, count: number): Promise<{ images: Uint8Array[]; texts: SlideTextBox[][] }>;
  /** One PNG per figure at twice its size, in the same order; empty bytes for a figure that cannot be drawn. */
  rasterizeSvgs(figures: { svg: string; w: number; h: number }[]): Promise<Uint8Array[]>;
  openPageWindow(): PageWindow;
  /** A new hidden window of 1600 × 900 with nothing loaded. The caller destroys it. */
  openDeckCheckWindow(): Promise<DeckCheckWindow>;
  /** A data URL that fits the logo box of a deck; rejects when the bytes are no usable PNG or JPEG. */
  normalizeLogo(picture: Uint8Array): Promise<string>;
  /** From 0 (black) to 1 (white); null when the bytes are no usable PNG or JPEG. */
  meanLuminance(picture: Uint8Array): Promise<number | null>;
  isFullScreen(): boolean;
  /** Opens the application menu at a point of the main window, in the page's pixels. */
  showAppMenu(at: { x: number; y: number }): void;
}

/** The hidden page that draws PDF pages and pictures. */
export interface PageWindow {
  /**
   * Calls a method of the page's `lxPages`. Arguments are JSON values; the answer may also hold bytes, as `Uint8Array`.
   * Rejects with the page's own error (its name kept), or with `PageWindowGone` once the window has ended.
   */
  call(method: string, args: unknown[]): Promise<unknown>;
  alive(): boolean;
  close(): void;
}

/** A hidden window that runs one deck page which may hang. */
export interface DeckCheckWindow {
  /** Settles when the file has loaded. */
  load(path: string): Promise<void>;
  /** The value of an expression in the page; a promise is awaited. */
  evaluate(expression: string): Promise<unknown>;
  /** Ends the page's process by force, whatever it is doing. */
  crash(): void;
  destroy(): void;
}
