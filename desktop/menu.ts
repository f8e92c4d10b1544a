/**
 * Menus are drawn inside the window, above everything that the page shows. While one is open the focus and the selection
 * stay where they were, so that "cut" cuts what was selected; the keys come here through the guard.
 */
import type { GuardGlobals, REPORT } from "./guard.ts";

/** What the shell itself can do when an item is chosen. */
export type StandardAction =
  EditAction | "reload" | "developerTools" | "minimize" | "zoom" | "close" | "hide" | "about" | "quit";
export type EditAction = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

export interface MenuItem {
  label: string;
  action: StandardAction | (() => void);
  enabled?: boolean;
}
export type MenuEntry = MenuItem | "separator" | { label: string; items: readonly MenuEntry[] };

/** A menu as the page draws it. An item is known by its place: "1.0" is the first item of the second entry's menu. */
interface DrawnEntry {
  label?: string;
  keys?: string;
  enabled?: boolean;
  items?: DrawnEntry[];
}

const KEYS: Partial<Record<StandardAction, string>> = {
  undo: "Ctrl+Z",
  redo: "Ctrl+Y",
  cut: "Ctrl+X",
  copy: "Ctrl+C",
  paste: "Ctrl+V",
  selectAll: "Ctrl+A",
};
const MAC_KEYS: typeof KEYS = { undo: "⌘Z", redo: "⇧⌘Z", cut: "⌘X", copy: "⌘C", paste: "⌘V", selectAll: "⌘A" };

export function drawn(entries: readonly MenuEntry[], mac: boolean): DrawnEntry[] {
  return entries.map((entry) => {
    if (entry === "separator") return {};
    if ("items" in entry) return { label: entry.label, enabled: true, items: drawn(entry.items, mac) };
    const { label, action, enabled = true } = entry;
    return { label, enabled, keys: typeof action === "string" ? (mac ? MAC_KEYS : KEYS)[action] : undefined };
  });
}

export function itemAt(entries: readonly MenuEntry[], place: string): MenuItem | undefined {
  const [first, ...rest] = place.split(".");
  const entry = entries[Number(first)];
  if (entry === undefined || entry === "separator") return undefined;
  return "items" in entry ? itemAt(entry.items, rest.join(".")) : entry;
}

export interface MenuPage {
  openMenu(entries: DrawnEntry[], x: number, y: number): void;
  menuKey(key: string): void;
  closeMenu(): void;
}

export type MenuReport = { type: "menu-closed"; place: string | null };

/** Runs once in the window's page, beside the guard: it may use nothing from around it. */
export function installMenu(css: string) {
  const shell = globalThis as unknown as MenuPage & GuardGlobals & Record<typeof REPORT, (text: string) => void>;
  const host = document.createElement("div");
  shell.menuHost = host;
  host.popover = "manual";
  host.style.cssText = "all: initial; position: fixed; inset: 0; width: auto; height: auto; pointer-events: none;";
  const root = host.attachShadow({ mode: "closed" });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  root.adoptedStyleSheets = [sheet];
  /** The open menus, from the first to the innermost submenu. */
  let levels: HTMLElement[] = [];

  function clear() {
    levels = [];
    root.replaceChildren();
    host.remove();
  }

  function close(place: string | null) {
    if (levels.length === 0) return;
    clear();
    shell.reportToShell(JSON.stringify({ type: "menu-closed", place } satisfies MenuReport));
  }

  const itemsOf = (menu: HTMLElement) => [...menu.querySelectorAll<HTMLElement>("[role=menuitem]")];
  const current = (menu: HTMLElement) => menu.querySelector<HTMLElement>("[data-current]");

  function point(menu: HTMLElement, item: HTMLElement | undefined) {
    current(menu)?.removeAttribute("data-current");
    item?.setAttribute("data-current", "");
  }

  function show(entries: DrawnEntry[], path: string, place: (menu: HTMLElement) => void) {
    const menu = document.createElement("div");
    menu.role = "menu";
    entries.forEach((entry, index) => {
      const item = document.createElement("div");
      item.role = entry.label === undefined ? "separator" : "menuitem";
      menu.append(item);
      if (entry.label === undefined) return;
      const label = document.createElement("span");
      label.textContent = entry.label;
      const keys = document.createElement("span");
      keys.textContent = entry.items ? "›" : (entry.keys ?? "");
      item.append(label, keys);
      item.ariaDisabled = String(!entry.enabled);
      if (entry.items) item.ariaHasPopup = "menu";
      const own = `${path}${index}`;
      const open = () => {
        levels.splice(levels.indexOf(menu) + 1).forEach((inner) => {
          inner.remove();
        });
        if (entry.items) {
          show(entry.items, `${own}.`, (inner) => {
            const box = item.getBoundingClientRect();
            const right =
              box.right + inner.offsetWidth <= innerWidth ? box.right - 4 : box.left - inner.offsetWidth + 4;
            inner.style.left = `${Math.max(0, right)}px`;
            inner.style.top = `${Math.max(0, Math.min(box.top - 5, innerHeight - inner.offsetHeight))}px`;
          });
        }
      };
      item.addEventListener("pointerenter", () => {
        point(menu, item);
        open();
      });
      item.addEventListener("click", () => {
        if (!entry.enabled) return;
        if (entry.items) open();
        else close(own);
      });
    });
    root.append(menu);
    levels.push(menu);
    place(menu);
  }

  // What happens in the menu is not the page's affair, and a press leaves the focus where it is.
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "contextmenu"]) {
    root.addEventListener(type, (event) => {
      event.stopPropagation();
      if (type === "mousedown" || type === "contextmenu") event.preventDefault();
    });
  }
  for (const type of ["blur", "resize"]) addEventListener(type, () => close(null));

  shell.openMenu = (entries, x, y) => {
    // One that is still open gives way without a word: its end must not be taken for that of the new one.
    clear();
    // Outside an open modal dialog nothing can be clicked.
    const dialogs = [...document.querySelectorAll("dialog:modal")];
    const parent = document.activeElement?.closest("dialog:modal") ?? dialogs.at(-1) ?? document.documentElement;
    parent.append(host);
    host.showPopover();
    show(entries, "", (menu) => {
      menu.style.left = `${Math.max(0, Math.min(x, innerWidth - menu.offsetWidth))}px`;
      menu.style.top = `${Math.max(0, y + menu.offsetHeight <= innerHeight ? y : Math.max(0, innerHeight - menu.offsetHeight))}px`;
    });
  };
  shell.closeMenu = () => close(null);
  shell.menuKey = (key) => {
    const menu = levels.at(-1);
    if (!menu) return;
    const items = itemsOf(menu);
    const at = items.indexOf(current(menu)!);
    if (key === "ArrowDown") point(menu, items[(at + 1) % items.length]);
    else if (key === "ArrowUp") point(menu, items[at <= 0 ? items.length - 1 : at - 1]);
    else if (key === "Home") point(menu, items[0]);
    else if (key === "End") point(menu, items.at(-1));
    else if (key === "Escape" || key === "Tab") close(null);
    else if (key === "ArrowLeft" && levels.length > 1) levels.pop()!.remove();
    else if (key === "Enter" || key === " " || (key === "ArrowRight" && items[at]?.ariaHasPopup)) {
      items[at]?.click();
      const inner = levels.at(-1);
      if (inner && inner !== menu) point(inner, itemsOf(inner)[0]);
    } else if (key.length === 1) {
      const next = [...items.slice(at + 1), ...items].find((item) =>
        item.textContent?.toLowerCase().startsWith(key.toLowerCase()),
      );
      if (next) point(menu, next);
    }
  };
}

/** A plain menu in the system's colours; `menuCss` of a window replaces it. */
export const MENU_CSS = `
[role=menu] { position: fixed; pointer-events: auto; min-width: 180px; padding: 4px; box-sizing: border-box; user-select: none;
  font: 13px/20px system-ui, sans-serif; color: #1c1c22; background: #fff; border: 1px solid #d5d5de; border-radius: 8px;
  box-shadow: 0 8px 28px rgb(20 20 40 / 18%); }
[role=menuitem] { display: flex; justify-content: space-between; gap: 28px; padding: 5px 10px; border-radius: 5px; cursor: default; }
[role=menuitem] span:last-child { opacity: 0.55; }
[role=menuitem][data-current] { background: #ececf6; }
[role=menuitem][aria-disabled=true] { color: #9a9aa8; background: none; }
[role=separator] { height: 1px; margin: 4px 6px; background: #e6e6ee; }
`;
