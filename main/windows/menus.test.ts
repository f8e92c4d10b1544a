/*
 * Compares the labels of both menus for each platform and kind of spot, without opening a window.
 */
import { expect, test } from "vitest";
import { applicationMenu, contextMenuItems } from "./menus.ts";

test.each([
  ["win32", true, ["Tệp", "Sửa", "Trợ giúp"]],
  ["linux", false, ["Tệp", "Sửa", "Xem", "Trợ giúp"]],
  ["darwin", true, ["Lessora", "Sửa", "Cửa sổ", "Trợ giúp"]],
  ["darwin", false, ["Lessora", "Sửa", "Xem", "Cửa sổ", "Trợ giúp"]],
])("menus on %s, installed: %s", (platform, isPackaged, labels) => {
  expect(applicationMenu({ platform, isPackaged, onShowTour() {} }).map(({ label }) => label)).toEqual(labels);
  // Without a tour to show, the help menu is left out; it is the last one in each list.
  expect(applicationMenu({ platform, isPackaged }).map(({ label }) => label)).toEqual(labels.slice(0, -1));
});

test.each([
  [
    "a field without a selection",
    { isEditable: true, canPaste: true, canSelectAll: true },
    "(Cắt) (Sao chép) Dán | Chọn tất cả",
  ],
  ["selected text", { canCopy: true, selectionText: "một" }, "Sao chép"],
  ["selected blanks", { canCopy: true, selectionText: " \n" }, ""],
  ["nothing", {}, ""],
])("right click on %s", (_, facts, expected) => {
  // Everything is off here, so each case names just the facts that matter to it.
  const none = {
    isEditable: false,
    canCut: false,
    canCopy: false,
    canPaste: false,
    canSelectAll: false,
    selectionText: "",
  };
  const shown = contextMenuItems({ ...none, ...facts }).map((item) => {
    if (item === "separator") return "|";
    // Brackets mark a disabled item. An item that leaves `enabled` out is not disabled, hence the
    // comparison with false.
    return item.enabled === false ? `(${item.label})` : item.label;
  });
  expect(shown.join(" ")).toBe(expected);
});
