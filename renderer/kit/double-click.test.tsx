// @vitest-environment jsdom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeAll, expect, test } from "vitest";
import { guardDoubleClicks } from "./double-click.ts";

// The listeners land on the window and are not taken off, so this runs once for the file: a second
// call would judge each press twice. What the guard remembers thus outlives a test.
beforeAll(guardDoubleClicks);
afterEach(cleanup);

/**
 * Runs on through all cases. Each starts 1000 ms after the last press, well past the 350 ms in
 * which two count as one.
 */
let now = 0;
/** Answers whether the page may act on it. */
function send(name: string, after: number, event: Event) {
  // `dispatchEvent` answers false once a listener has called `preventDefault`, and that is how a
  // swallowed press shows.
  now += after;
  return screen.getByText(name).dispatchEvent(Object.defineProperty(event, "timeStamp", { value: now }));
}
/**
 * The guard decides at the mousedown and holds to that for the click, so the click's answer is the
 * one returned.
 */
function click(name: string, after: number, clientX: number, detail = 1) {
  const given = { bubbles: true, cancelable: true, clientX, detail };
  send(name, after, new MouseEvent("mousedown", given));
  return send(name, 0, new MouseEvent("click", given));
}
const strike = (name: string, after: number, key = "Enter") =>
  send(name, after, new KeyboardEvent("keydown", { bubbles: true, cancelable: true, key }));

// `&&` makes the second press only if the first was let through. The plain double click comes
// after 450 ms, too late for the clock, and is caught by its count of 2; the slipped one has a
// count of 1 and is caught by 150 ms and 5 pixels.
test.each([
  ["a double click", false, () => click("bin", 1000, 0) && click("next bin", 450, 0, 2)],
  ["one in which the mouse slips", false, () => click("bin", 1000, 0) && click("next bin", 150, 5)],
  ["a double click on one button", true, () => click("bin", 1000, 0) && click("bin", 150, 5)],
  ["on one that now says something else", false, () => click("start", 1000, 0) && click("stop", 150, 0, 2)],
  ["a quick click elsewhere", true, () => click("bin", 1000, 0) && click("next bin", 150, 30)],
  ["a later click nearby", true, () => click("bin", 1000, 0) && click("next bin", 600, 5)],
  ["Enter twice", false, () => strike("bin", 1000) && strike("next bin", 150)],
  ["Enter twice on one button", true, () => strike("bin", 1000) && strike("bin", 150)],
  ["Enter, Tab, Enter", true, () => strike("bin", 1000) && strike("bin", 50, "Tab") && strike("next bin", 50)],
])("%s: the second press counts: %s", (_, counts, press) => {
  render(
    <>
      <button type="button">bin</button>
      <button type="button">next bin</button>
      <button type="button" onClick={({ currentTarget }) => currentTarget.replaceChildren("stop")}>
        start
      </button>
    </>,
  );
  expect(press()).toBe(counts);
});
