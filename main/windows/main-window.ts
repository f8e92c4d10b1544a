/** The one visible window: it shows the interface page and nothing else, and opens where the teacher left it. */
import { isDeckUrl } from "#core/teach/deck-url.ts";
import { type DeckDocStore, isAllowedDeckNavigation, serveDeckScheme } from "./deck-docs.ts";
import { type ContextFacts, contextMenuItems, type Menu, type MenuEntry, menuCss } from "./menus.ts";
import { type Bounds, defaultPlacement, MINIMUM_SIZE, placeWindow, type WindowPlacement } from "./placement.ts";

interface Answer {
  status: number;
  headers: [string, string][];
  body: string | Uint8Array;
}
export type Serve = (address: string) => Answer | undefined | Promise<Answer | undefined>;

/** What the window asks of the desktop shell when it opens. */
export interface VisibleWindowOptions {
  serve: Serve;
  allowFrame(from: string, to: string): boolean;
  place(areas: Bounds[]): WindowPlacement;
  minimum: { width: number; height: number };
  contextMenu(facts: ContextFacts): MenuEntry[];
  menuCss: string;
  onPlaced(placement: WindowPlacement): void;
  onFullScreen(on: boolean): void;
}

/** What it gets from it. */
export interface VisibleWindow {
  /** Reaches the page's listeners of a channel. */
  send(channel: string, value: unknown): void;
  /** Settles when the window is gone, whoever closed it. */
  closed: Promise<void>;
  close(): Promise<void>;
  /** Brings the window back from the task bar and before all others. */
  focus(): Promise<void>;
  isFullScreen(): boolean;
  popUpMenu(menu: readonly (MenuEntry | Menu)[], at: { x: number; y: number }): void;
}

/** Sent with the interface page: scripts are its own files, and it talks to nobody but the main process. */
export const interfacePolicy = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "connect-src 'self'",
  "frame-src https://*.doc.lx-deck.invalid",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

const SAVE_DELAY_MS = 500;

export async function MainWindow(options: {
  open: (options: VisibleWindowOptions) => Promise<VisibleWindow>;
  /** Serves the interface's files. */
  files: Serve;
  deckDocs: DeckDocStore;
  saved: WindowPlacement | undefined;
  onSave: (placement: WindowPlacement) => void;
  onFullScreen?: (on: boolean) => void;
}) {
  const decks = serveDeckScheme(options.deckDocs);
  let placement: WindowPlacement | undefined;
  let timer: NodeJS.Timeout | undefined;

  /** Saves at once where the window is, or was last seen. */
  function savePlacement() {
    clearTimeout(timer);
    if (!placement) return;
    const { x, y, width, height, maximized } = placement;
    const [left, top, w, h] = [x, y, width, height].map(Math.round) as [number, number, number, number];
    options.onSave({ x: left, y: top, width: w, height: h, maximized });
  }

  const window = await options.open({
    serve: (address) => (isDeckUrl(address) ? decks(address) : options.files(address)),
    allowFrame: isAllowedDeckNavigation,
    place: (areas) => placeWindow(placement ?? options.saved, areas) ?? defaultPlacement(areas[0]!),
    minimum: MINIMUM_SIZE,
    contextMenu: contextMenuItems,
    menuCss,
    onPlaced(now) {
      placement = now;
      clearTimeout(timer);
      timer = setTimeout(savePlacement, SAVE_DELAY_MS);
    },
    onFullScreen: (on) => options.onFullScreen?.(on),
  });
  window.closed.then(savePlacement);
  return { ...window, savePlacement };
}
export type MainWindow = Awaited<ReturnType<typeof MainWindow>>;
