/** What a key press needs to be judged. A `KeyboardEvent` is one. */
export interface KeyPress {
  key: string;
  code: string;
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  metaKey: boolean;
  getModifierState(name: "AltGraph"): boolean;
}

/**
 * Would the browser take this key for itself: open a window or a tab, print, search, show its own pages? Editing, moving,
 * zooming, full screen and the keys of the system's windows stay. Runs in the page: it may use nothing from around it.
 */
export function isBrowserKey(press: KeyPress, setting: { mac: boolean; development: boolean; richText: boolean }) {
  const { key, shiftKey: shift, altKey: alt } = press;
  if (/^(Browser|Launch)/.test(key) || (key === "Escape" && shift)) return true;
  if (/^F\d+$/.test(key)) {
    if (setting.development && /^F(5|12)$/.test(key)) return false;
    return !(key === "F11" || (key === "F10" && shift) || (key === "F4" && alt));
  }
  const command = setting.mac ? press.metaKey : press.ctrlKey && !press.getModifierState("AltGraph");
  if (!command) {
    // On a Mac, Alt writes characters; elsewhere it opens the browser's menus and walks through its history.
    return (
      alt &&
      !setting.mac &&
      !press.getModifierState("AltGraph") &&
      /^(.|Alt|Home|ArrowLeft|ArrowRight)$/.test(key) &&
      key !== " "
    );
  }
  const letter = /^[a-z]$/i.test(key) ? key.toLowerCase() : /^Key([A-Z])$/.exec(press.code)?.[1]?.toLowerCase();
  if (!letter) {
    if (/^(Arrow|Control$|Meta$|Shift$|Alt$|[-+=_0 ]$)/.test(key)) return alt && setting.mac && key.startsWith("Arrow");
    return !(
      /^(Home|End|Insert|Enter|Backspace)$/.test(key) ||
      (key === "Delete" && !shift) ||
      (key === "`" && setting.mac)
    );
  }
  if (setting.development && (letter === "r" || (/[ijc]/.test(letter) && (shift || alt)))) return false;
  if (alt) return true;
  if (setting.mac && ((/[qwmh]/.test(letter) && !shift) || (letter === "f" && press.ctrlKey))) return false;
  if (setting.richText && /[biu]/.test(letter)) return false;
  return !(shift ? /[vz]/ : /[acvxyz]/).test(letter);
}
