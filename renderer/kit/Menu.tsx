/*
 * Shows a list of buttons while `open` is true and moves the real focus among them with the
 * keyboard. Once the list is in the page, a layout effect lifts it into the top layer, focuses an
 * item and starts to watch for presses outside. Choosing, Escape and Tab go through `close`, which
 * returns the focus to the trigger; a press outside or on the trigger only changes the state.
 */
import "./Menu.css";
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";

/** With `checked` it is one of several choices. */
export type MenuItem = { id: string; label: ReactNode; onSelect: () => void; disabled?: boolean; checked?: boolean };

/** A button that opens a list of actions. `label` is what the button shows, `accessibleLabel` what it is called. */
export function Menu({
  label,
  accessibleLabel,
  listLabel = accessibleLabel,
  items,
  disabled = false,
}: {
  label: ReactNode;
  accessibleLabel: string;
  listLabel?: string;
  items: readonly MenuItem[];
  disabled?: boolean;
}) {
  const [open, setOpen] = useState(false);
  const root = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (!open) return;
    // Has to precede the focus: setting `popover` hides the list until it is shown, and a hidden
    // element cannot hold the focus.
    showAboveAll(list.current!);
    const enabled = enabledItems(list.current!);
    // The checked item comes first, then the first enabled one. With neither, the list itself
    // takes the focus, so that it still hears Escape.
    (enabled.find((item) => item.getAttribute("aria-checked") === "true") ?? enabled[0] ?? list.current!).focus();
    const closeFromOutside = (event: MouseEvent) => {
      // The trigger lies inside `root`; if a press on it closed the list here, its click would
      // open it again.
      if (!root.current!.contains(event.target as Node)) setOpen(false);
    };
    // Listens in the capture phase, so a handler further down that stops the event cannot keep the
    // list open.
    document.addEventListener("mousedown", closeFromOutside, true);
    return () => document.removeEventListener("mousedown", closeFromOutside, true);
  }, [open]);

  function close() {
    setOpen(false);
    trigger.current!.focus();
  }

  function handleKey(event: KeyboardEvent) {
    const enabled = enabledItems(list.current!);
    // This is -1 while the list itself has the focus.
    const index = enabled.indexOf(document.activeElement as HTMLElement);
    switch (event.key) {
      case "Tab":
        // From the trigger, the browser takes the focus on to what comes next.
        return close();
      case "Escape":
        close();
        break;
      case "ArrowDown":
        // From the last of three, (2 + 1) % 3 is 0. With no enabled item the index is NaN and
        // nothing happens.
        enabled[(index + 1) % enabled.length]?.focus();
        break;
      case "ArrowUp":
        enabled.at(index <= 0 ? -1 : index - 1)?.focus();
        break;
      case "Home":
        enabled[0]?.focus();
        break;
      case "End":
        enabled.at(-1)?.focus();
        break;
      case "Enter":
        // The Enter that opened the menu may still be held down.
        if (!event.repeat) enabled[index]?.click();
        break;
      default:
        return;
    }
    // Keeps the arrows from scrolling and Enter from clicking a second time. Tab and unlisted keys
    // have returned before this and keep their usual effect.
    event.preventDefault();
  }

  return (
    <div ref={root} className="ui-menu">
      <button
        ref={trigger}
        type="button"
        className="ui-menu__trigger"
        aria-haspopup="menu"
        aria-expanded={open}
        aria-label={accessibleLabel}
        disabled={disabled}
        onClick={() => setOpen(!open)}
        onKeyDown={(event) => {
          if (open || event.key !== "ArrowDown") return;
          event.preventDefault();
          setOpen(true);
        }}
      >
        {label}
      </button>
      {open && (
        <div
          ref={list}
          role="menu"
          className="ui-menu__list"
          aria-label={listLabel}
          tabIndex={-1}
          onKeyDown={handleKey}
        >
          {items.map((item) => (
            <button
              key={item.id}
              type="button"
              {...(item.checked === undefined
                ? { role: "menuitem" }
                : { role: "menuitemradio", "aria-checked": item.checked })}
              className="ui-menu__item"
              tabIndex={-1}
              disabled={item.disabled}
              onClick={() => {
                // Closing comes first, so that an `onSelect` that moves the focus has the last
                // word.
                close();
                item.onSelect();
              }}
            >
              {item.label}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * Read from the page at each key press, so items that have since been disabled are skipped.
 */
const enabledItems = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>("button:enabled")];

/** In the top layer no scrolling box or card can cut the list off. */
function showAboveAll(list: HTMLElement) {
  if (!("showPopover" in list)) return;
  // With `manual` the browser does not dismiss the list by itself, which would leave `open` out of
  // step.
  list.popover = "manual";
  list.showPopover();
}
