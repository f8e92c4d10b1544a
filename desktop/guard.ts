/**
 * What the shell itself runs in every page and frame, in a script context of its own that the page's scripts cannot see:
 * it keeps the browser's keys, clicks and menus away and reports what the window must know.
 */
import type { isBrowserKey } from "./keys.ts";

/** What was right-clicked, or where the menu key was pressed. */
export interface ContextFacts {
  isEditable: boolean;
  canCut: boolean;
  canCopy: boolean;
  canPaste: boolean;
  canSelectAll: boolean;
  selectionText: string;
}

export type GuardReport =
  | { type: "context-menu"; x: number; y: number; facts: Omit<ContextFacts, "canPaste"> }
  /** The window's outer bounds as the page sees them. */
  | { type: "bounds"; bounds: [x: number, y: number, width: number, height: number]; fullScreen: boolean }
  /** A key, or a press of the pointer beside the menu, while one is open. The page does not get the key. */
  | { type: "menu-key"; key: string }
  | { type: "press" };

/** The names that the guard and the menu have in their own script context. */
export const GUARD_WORLD = "desktop-shell";
export const REPORT = "reportToShell";

export interface GuardGlobals {
  [REPORT]: (text: string) => void;
  /** Set while a menu is open anywhere in the window. */
  menuIsOpen?: boolean;
  /** The element that holds the open menus. */
  menuHost?: Element;
}

/** Runs in the page: it may use nothing from around it. */
export function guardPage(
  belongsToBrowser: typeof isBrowserKey,
  setting: { mac: boolean; development: boolean; boundsEveryMs: number },
) {
  const shell = globalThis as unknown as GuardGlobals;
  const report = (message: GuardReport) => shell.reportToShell(JSON.stringify(message));

  // `document.write` on a loaded page erases every listener of its window, and then fills the document anew.
  const listenings: (() => void)[] = [];
  function listen<Type extends keyof WindowEventMap>(
    type: Type,
    listener: (event: WindowEventMap[Type]) => void,
    capture = false,
  ) {
    listenings.push(() => addEventListener(type, listener, capture));
    addEventListener(type, listener, capture);
  }
  new MutationObserver(() => {
    for (const listenAgain of listenings) listenAgain();
  }).observe(document, { childList: true });

  /** Buttons, checkboxes and the like hold no text. */
  const TEXTS = /^(textarea|text|search|url|tel|password|email|number|date|time|month|week|datetime-local)$/;
  const textField = (target: EventTarget | null) =>
    (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement) && TEXTS.test(target.type)
      ? target
      : undefined;
  const deepTarget = (event: Event) => event.composedPath()[0] as Element;
  const isEditable = (target: Element) => {
    const field = textField(target);
    return field ? !field.readOnly && !field.disabled : target instanceof HTMLElement && target.isContentEditable;
  };

  listen(
    "keydown",
    (event) => {
      // The shell's own editing commands come as keys without a name.
      if (!event.isTrusted || event.key === "") return;
      if (shell.menuIsOpen) {
        event.preventDefault();
        event.stopImmediatePropagation();
        report({ type: "menu-key", key: event.key });
        return;
      }
      const target = deepTarget(event);
      const richText = target instanceof HTMLElement && target.isContentEditable;
      if (belongsToBrowser(event, { ...setting, richText })) event.preventDefault();
    },
    true,
  );

  // A link clicked with a modifier or the middle button, and the buttons for back and forward, are the browser's.
  const keepClick = (event: MouseEvent) => {
    const link = event.composedPath().some((node) => node instanceof Element && node.matches("a, area"));
    const elsewhere = event.ctrlKey || event.metaKey || event.shiftKey || event.altKey || event.button === 1;
    if ((link && elsewhere) || event.button > 2) event.preventDefault();
  };
  for (const type of ["click", "auxclick", "mouseup"] as const) listen(type, keepClick, true);
  listen(
    "pointerdown",
    ({ target }) => shell.menuIsOpen && target !== shell.menuHost && report({ type: "press" }),
    true,
  );

  // A file or a link that the page does not take would open in a window of the browser.
  const keepDrop = (event: DragEvent) => {
    const takesText = isEditable(deepTarget(event)) && !event.dataTransfer?.types.includes("Files");
    if (event.defaultPrevented || takesText) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
  };
  for (const type of ["dragover", "drop"] as const) listen(type, keepDrop);

  const isTop = window === top;
  const onContextMenu = (event: MouseEvent) => {
    const prevented = event.defaultPrevented;
    event.preventDefault();
    if (prevented || !event.isTrusted) return;
    const target = deepTarget(event);
    const input = textField(target);
    // Some fields, such as those for numbers, do not tell where their selection is.
    const selectionText =
      input && input.selectionStart !== null
        ? input.value.slice(input.selectionStart, input.selectionEnd!)
        : (getSelection()?.toString() ?? "");
    const canCopy = selectionText !== "" && input?.type !== "password";
    report({
      type: "context-menu",
      x: event.clientX,
      y: event.clientY,
      facts: {
        isEditable: isEditable(target),
        canCut: isEditable(target) && canCopy,
        canCopy,
        canSelectAll: input ? input.value !== "" : true,
        selectionText,
      },
    });
  };
  // The window's own page may show a menu of its own by preventing this one; a frame has no say.
  listen("contextmenu", onContextMenu, !isTop);

  if (!isTop) return;
  const fillsScreen = matchMedia("(display-mode: fullscreen)");
  let last = "";
  const look = () => {
    const bounds: [number, number, number, number] = [screenX, screenY, outerWidth, outerHeight];
    const fullScreen = fillsScreen.matches;
    const now = `${bounds} ${fullScreen}`;
    if (now !== last) report({ type: "bounds", bounds, fullScreen });
    last = now;
  };
  // A window that is moved tells its page nothing, so the page looks whenever the user comes or goes, and now and then.
  for (const type of ["resize", "focus", "blur", "pointerdown", "pagehide"] as const) listen(type, look, true);
  fillsScreen.addEventListener("change", look);
  setInterval(look, setting.boundsEveryMs);
  look();
}

/**
 * Runs beside the scripts of a page that cannot be trusted. Whatever those log travels to the browser's own process, faster
 * than it can be dealt with, and nobody reads it.
 */
export function silenceConsole() {
  const page = globalThis as unknown as { console: Record<string, unknown> };
  for (const [name, value] of Object.entries(page.console))
    if (typeof value === "function") page.console[name] = () => {};
}
