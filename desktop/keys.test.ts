/*
 * Checks `isBrowserKey` against groups of key presses written as text, one setting and one
 * expected verdict per group. `press` turns each text into the object that a `KeyboardEvent` would
 * stand for.
 */
import { expect, test } from "vitest";
import { isBrowserKey } from "./keys.ts";

function press(text: string) {
  const parts = text.split("+");
  // "Ctrl++" splits into "Ctrl" and two empty strings, so an empty last part means the plus key
  // itself.
  const key = parts.pop() || "+";
  return {
    key,
    code: /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : "",
    ctrlKey: parts.includes("Ctrl"),
    altKey: parts.includes("Alt"),
    shiftKey: parts.includes("Shift"),
    metaKey: parts.includes("Cmd"),
    // Answers for AltGraph whatever name is asked, which suffices because `isBrowserKey` asks for
    // no other.
    getModifierState: () => parts.includes("AltGr"),
  };
}

const BROWSER =
  "Ctrl+n Ctrl+Shift+N Ctrl+t Ctrl+w Ctrl+p Ctrl+u Ctrl+j Ctrl+h Ctrl+d Ctrl+s Ctrl+o Ctrl+f Ctrl+g Ctrl+l";
const MORE = "Ctrl+r Ctrl+Shift+I Ctrl+Shift+Delete Ctrl+Tab Ctrl+1 Ctrl+PageDown F1 F3 F5 F6 F7 F10 F12 Shift+Escape";
const MENUS = "Alt+f Alt+e Alt+d Alt+ArrowLeft Alt+Home Alt+Alt BrowserBack Ctrl+b Ctrl+Shift+C";
const OURS =
  "a Backspace Delete Enter Escape Tab F11 Shift+F10 Alt+F4 Ctrl+a Ctrl+c Ctrl+v Ctrl+x Ctrl+z Ctrl+y Ctrl+Shift+Z";
/**
 * The last one is AltGr as some keyboards report it, with Ctrl and Alt held too: it must count as
 * writing a character.
 */
const EDITING =
  "Ctrl+Shift+V Ctrl+ArrowLeft Ctrl+Shift+ArrowRight Ctrl+Home Ctrl+Backspace Ctrl+Delete Ctrl+Insert Ctrl+0 Ctrl++ Ctrl+- AltGr+Ctrl+Alt+q";

test.each([
  ["the browser's keys do nothing", `${BROWSER} ${MORE} ${MENUS}`, {}, true],
  ["writing, editing and the window's own keys work", `${OURS} ${EDITING}`, {}, false],
  ["a development run reloads and opens the tools", "F5 F12 Ctrl+r Ctrl+Shift+I", { development: true }, false],
  ["rich text can be formatted", "Ctrl+b Ctrl+i Ctrl+u", { richText: true }, false],
  ["on a Mac, Command is the key", "Cmd+n Cmd+t Cmd+p Cmd+, Cmd+Alt+i Cmd+Alt+ArrowRight Cmd+r", { mac: true }, true],
  [
    "a Mac's own keys work",
    "Cmd+q Cmd+w Cmd+m Cmd+h Cmd+c Cmd+Shift+z Ctrl+Cmd+f Cmd+` Cmd+ArrowLeft Alt+f Ctrl+a Ctrl+n",
    { mac: true },
    false,
  ],
])("%s", (_, keys, setting, expected) => {
  const full = { mac: false, development: false, richText: false, ...setting };
  // Keeps the keys that were judged wrongly, so a failure names them.
  expect(keys.split(" ").filter((key) => isBrowserKey(press(key), full) !== expected)).toEqual([]);
});
