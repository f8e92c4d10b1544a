// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Menu } from "./Menu.tsx";

const selected = vi.fn();
beforeEach(() => {
  // The mock is shared, so calls from one test would otherwise count in the next.
  selected.mockClear();
  const item = (id: string, disabled?: boolean) => ({
    id,
    label: id,
    disabled,
    // Records where the focus is at the moment of the call, which shows whether the menu had
    // already given it back.
    onSelect: () => selected(id, focused()),
  });
  // The disabled "copy" gives the arrow keys something to skip, and the second button gives Tab
  // and an outside press a place to land.
  render(
    <>
      <Menu
        label="…"
        accessibleLabel="Actions"
        items={[item("open"), item("copy", true), item("move"), item("delete")]}
      />
      <button type="button">next</button>
    </>,
  );
});
afterEach(cleanup);
/**
 * Tells elements apart by their text: the trigger reads "…", although its accessible name is
 * "Actions".
 */
const focused = () => document.activeElement?.textContent;
const isOpen = () => screen.queryByRole("menu") !== null;

test("The keyboard walks over what can be chosen, round and round", async () => {
  const user = userEvent.setup();
  await user.tab();
  await user.keyboard("{ArrowDown}");
  const visited = [focused()];
  // Down goes from "open" to "move", "delete" and round to "open"; up then goes round to "delete"
  // and back to "move".
  for (const key of ["ArrowDown", "ArrowDown", "ArrowDown", "ArrowUp", "ArrowUp", "Home", "End"]) {
    await user.keyboard(`{${key}}`);
    visited.push(focused());
  }
  expect(visited).toEqual(["open", "move", "delete", "open", "delete", "move", "open", "delete"]);
});

test("Choosing closes the menu and gives the focus back before anything happens", async () => {
  const user = userEvent.setup();
  await user.click(screen.getByRole("button", { name: "Actions" }));
  // Still held down from opening the menu.
  fireEvent.keyDown(document.activeElement!, { key: "Enter", repeat: true });
  // The focus is on "open" by now, so a repeated Enter that was not ignored would have chosen it.
  expect(selected).not.toHaveBeenCalled();
  await user.keyboard("{ArrowDown}{Enter}");
  expect(selected.mock.calls).toEqual([["move", "…"]]);
  expect(isOpen()).toBe(false);
});

// Only Escape leaves the focus on the trigger; the other two carry it on to the next button.
test.each([
  ["Escape", "…"],
  ["Tab", "next"],
  ["a press outside", "next"],
])("%s closes it, and the focus is then on %s", async (way, holder) => {
  const user = userEvent.setup();
  await user.click(screen.getByRole("button", { name: "Actions" }));
  expect(isOpen()).toBe(true);
  if (way === "a press outside") await user.click(screen.getByRole("button", { name: "next" }));
  else await user.keyboard(`{${way}}`);
  expect([isOpen(), focused()]).toEqual([false, holder]);
});
