import "./Modal.css";
import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { classes } from "./classes.ts";
import { keepTabInside, tabStops } from "./tab-stops.ts";

/**
 * All open dialogs with the element that had the focus before, in order of opening. Only the last one answers to keys and
 * holds the focus.
 */
const open: { panel: HTMLElement; opener: Element | null }[] = [];
const isTop = (panel: HTMLElement | null) => open.at(-1)?.panel === panel;

/** Anything may stand in it; `ui-dialog__title`, `__message`, `__body` and `__footer` give the usual form. */
export function Modal({
  labelledBy,
  describedBy,
  blocking = false,
  onRequestClose,
  size = "md",
  children,
}: {
  labelledBy: string;
  describedBy?: string;
  /** Neither Escape nor a click beside it closes it. */
  blocking?: boolean;
  onRequestClose: () => void;
  size?: "md" | "lg" | "xl";
  children?: ReactNode;
}) {
  const ref = useRef<HTMLDivElement>(null);
  const pressedInside = useRef(false);
  const [focusedBefore] = useState(() => document.activeElement);

  useLayoutEffect(() => {
    const panel = ref.current!;
    // A dialog that closes while this one opens has just given the focus back; a field that focuses itself has it already.
    const hasFocus = panel.contains(document.activeElement);
    open.push({ panel, opener: hasFocus ? focusedBefore : document.activeElement });
    // While its fields load, the first button is "Huỷ", and what the teacher types on would press it.
    const isLoading = panel.querySelector(".ui-loading") !== null;
    if (!hasFocus) ((!isLoading && tabStops(panel)[0]) || panel).focus();
    return () => close(panel);
  }, [focusedBefore]);

  // After every drawing: what held the focus may have become disabled or be gone.
  useLayoutEffect(() => {
    const panel = ref.current!;
    const focused = document.activeElement;
    if (isTop(panel) && (!panel.contains(focused) || focused?.hasAttribute("disabled"))) panel.focus();
  });

  function handleKey(event: KeyboardEvent) {
    const panel = ref.current;
    // A menu or an input method inside the dialog may have used the key already.
    if (!panel || !isTop(panel) || event.defaultPrevented || event.isComposing) return;
    if (event.key === "Escape") {
      event.preventDefault();
      if (!blocking) onRequestClose();
    }
    if (event.key === "Tab") keepTabInside(panel, event);
  }

  // While nothing has the focus, keys go to the page's body; they are meant for the top dialog.
  const handleStrayKey = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target as Element;
    if (target.isConnected && !target.closest?.('[aria-modal="true"]')) handleKey(event);
  });
  useLayoutEffect(() => {
    const listener = (event: KeyboardEvent) => handleStrayKey(event);
    // What lies behind may ask for the focus at any time; the next keys would go there.
    const keepFocus = ({ target, relatedTarget }: FocusEvent) => {
      const panel = ref.current!;
      if (!isTop(panel) || panel.contains(target as Node)) return;
      (relatedTarget instanceof HTMLElement && panel.contains(relatedTarget) ? relatedTarget : panel).focus();
    };
    document.addEventListener("keydown", listener);
    document.addEventListener("focusin", keepFocus);
    return () => {
      document.removeEventListener("keydown", listener);
      document.removeEventListener("focusin", keepFocus);
    };
  }, []);

  // Drawn in the page's body, where no box of the screen can cut it off or lie above it.
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same.
    <div
      className="ui-overlay"
      onMouseDown={(event) => {
        pressedInside.current = event.target !== event.currentTarget;
      }}
      onClick={(event) => {
        // Marking text may end beside the dialog: that is no click on the overlay.
        if (event.target === event.currentTarget && !pressedInside.current && !blocking) onRequestClose();
        pressedInside.current = false;
      }}
    >
      <div
        ref={ref}
        role="dialog"
        aria-modal="true"
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
        className={classes("ui-modal", size !== "md" && `ui-modal--${size}`)}
        tabIndex={-1}
        onKeyDown={(event) => handleKey(event.nativeEvent)}
      >
        {children}
      </div>
    </div>,
    document.body,
  );
}

function close(panel: HTMLElement) {
  const index = open.findIndex((dialog) => dialog.panel === panel);
  const { opener } = open[index]!;
  open.splice(index, 1);
  // What was opened from inside this dialog leads back to where this one came from.
  for (const dialog of open) if (panel.contains(dialog.opener)) dialog.opener = opener;
  const wasTop = index === open.length;
  if (wasTop && opener instanceof HTMLElement && opener.isConnected) opener.focus();
}
