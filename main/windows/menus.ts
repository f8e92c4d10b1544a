/** The application's two menus: its own, and the one of a right click. */

/** What the desktop shell can do by itself when an item is chosen. */
export type StandardAction =
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "selectAll"
  | "reload"
  | "developerTools"
  | "minimize"
  | "zoom"
  | "close"
  | "hide"
  | "about"
  | "quit";

/**
 * A separator is a bare string, so code has to rule it out before it reads `label`. An action is
 * either a name the shell knows or a function of the application, as the help menu uses.
 */
export type MenuEntry = { label: string; action: StandardAction | (() => void); enabled?: boolean } | "separator";
export interface Menu {
  label: string;
  items: readonly MenuEntry[];
}

/**
 * The same on every platform. `as const` keeps each action as its literal name, and `satisfies`
 * checks the shape without widening it.
 */
const editMenu = {
  label: "Sửa",
  items: [
    { label: "Hoàn tác", action: "undo" },
    { label: "Làm lại", action: "redo" },
    "separator",
    { label: "Cắt", action: "cut" },
    { label: "Sao chép", action: "copy" },
    { label: "Dán", action: "paste" },
    { label: "Chọn tất cả", action: "selectAll" },
  ],
} as const satisfies Menu;

/**
 * On a Mac this takes the place of the file menu and holds the item to quit.
 */
const MAC_MENU: Menu = {
  label: "Lessora",
  items: [
    { label: "Giới thiệu Lessora", action: "about" },
    "separator",
    { label: "Ẩn Lessora", action: "hide" },
    "separator",
    { label: "Thoát Lessora", action: "quit" },
  ],
};
const FILE_MENU: Menu = { label: "Tệp", items: [{ label: "Thoát", action: "quit" }] };
/**
 * Added while the application is not packaged, so that installed copies do not offer to reload the
 * page.
 */
const DEVELOPMENT_MENU: Menu = {
  label: "Xem",
  items: [
    { label: "Tải lại", action: "reload" },
    { label: "Công cụ phát triển", action: "developerTools" },
  ],
};
/**
 * Added on a Mac.
 */
const WINDOW_MENU: Menu = {
  label: "Cửa sổ",
  items: [
    { label: "Thu nhỏ", action: "minimize" },
    { label: "Phóng to", action: "zoom" },
    "separator",
    { label: "Đóng cửa sổ", action: "close" },
  ],
};

/**
 * The order of the list is the order of the menus. Any platform other than "darwin" gets the file
 * menu. An unpackaged Mac with a tour gives Lessora, Sửa, Xem, Cửa sổ, Trợ giúp; a packaged
 * Windows without one gives Tệp, Sửa.
 */
export function applicationMenu(options: { platform: string; isPackaged: boolean; onShowTour?: () => void }): Menu[] {
  const mac = options.platform === "darwin";
  return [
    mac ? MAC_MENU : FILE_MENU,
    editMenu,
    ...(options.isPackaged ? [] : [DEVELOPMENT_MENU]),
    ...(mac ? [WINDOW_MENU] : []),
    ...(options.onShowTour
      ? [{ label: "Trợ giúp", items: [{ label: "Xem lại hướng dẫn", action: options.onShowTour }] }]
      : []),
  ];
}

/** What the page says about the spot that was right-clicked. */
export interface ContextFacts {
  /**
   * Decides which of the two menus is built; the four `can…` facts are read for editable fields.
   */
  isEditable: boolean;
  canCut: boolean;
  canCopy: boolean;
  canPaste: boolean;
  canSelectAll: boolean;
  /**
   * Read when the spot is not editable.
   */
  selectionText: string;
}

/** No items: no menu is shown. */
export function contextMenuItems(facts: ContextFacts): MenuEntry[] {
  // A field gets all its items even when some cannot be used: those are disabled instead of left
  // out, so each keeps its place.
  if (facts.isEditable) {
    return [
      { label: "Cắt", action: "cut", enabled: facts.canCut },
      { label: "Sao chép", action: "copy", enabled: facts.canCopy },
      { label: "Dán", action: "paste", enabled: facts.canPaste },
      "separator",
      { label: "Chọn tất cả", action: "selectAll", enabled: facts.canSelectAll },
    ];
  }
  // Outside a field the text alone decides. A selection of blanks such as " \n" trims to nothing
  // and gives no menu.
  return facts.selectionText.trim() === "" ? [] : [{ label: "Sao chép", action: "copy" }];
}

/** The look of both menus: that of the interface's own, whose variables hold in them too. */
export const menuCss = `
  [role="menu"] { position: fixed; pointer-events: auto; box-sizing: border-box; min-width: 184px; padding: 6px;
    border-radius: var(--radius-card); background: var(--surface); box-shadow: 0 0 0 1px var(--line), var(--shadow);
    color: var(--ink); font: var(--type-body); user-select: none; }
  [role="menuitem"] { display: flex; justify-content: space-between; gap: 32px; padding: 7px 10px; border-radius: 6px;
    cursor: default; }
  [role="menuitem"] span:last-child { color: var(--ink-3); font: var(--type-small); line-height: 21px; }
  [role="menuitem"][data-current] { background: var(--brand-soft); color: var(--brand-deep); }
  [role="menuitem"][aria-disabled="true"] { background: none; color: color-mix(in srgb, var(--ink-3) 60%, white); }
  [role="separator"] { height: 1px; margin: 6px 10px; background: var(--line); }
`;
