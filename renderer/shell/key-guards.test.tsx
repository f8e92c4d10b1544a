// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { focusIfIdle } from "./focus.ts";
import { keyGuard, repeatGuard } from "./key-guards.ts";

afterEach(cleanup);

test.each([
  ["Enter", { key: "Enter" }, true, true],
  ["Enter held down", { key: "Enter", repeat: true }, false, false],
  ["Space held down", { key: " ", repeat: true }, false, false],
  ["Tab held down", { key: "Tab", repeat: true }, true, true],
  ["Enter that ends a composed word", { key: "Enter", isComposing: true }, true, false],
  ["the same, known by its key code", { key: "Enter", keyCode: 229 }, true, false],
])("whether a key presses the button: %s", (_, event, withRepeatGuard, withKeyGuard) => {
  render(
    <>
      <button type="button" onKeyDown={repeatGuard}>
        repeat
      </button>
      <button type="button" onKeyDown={keyGuard}>
        key
      </button>
    </>,
  );
  // False: the default action was prevented.
  expect(fireEvent.keyDown(screen.getByText("repeat"), event)).toBe(withRepeatGuard);
  expect(fireEvent.keyDown(screen.getByText("key"), event)).toBe(withKeyGuard);
});

test("a new heading takes the focus unless something else has it", () => {
  const heading = (text: string) => (
    <h1 tabIndex={-1} ref={focusIfIdle} key={text}>
      {text}
    </h1>
  );
  const { rerender } = render(heading("Dự án"));
  expect(document.activeElement).toBe(screen.getByText("Dự án"));
  const field = document.body.appendChild(document.createElement("input"));
  field.focus();
  rerender(heading("Cài đặt"));
  expect(document.activeElement).toBe(field);
  field.remove();
});
