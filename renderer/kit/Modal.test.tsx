// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { type ReactNode, useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { ConfirmDialog } from "./ConfirmDialog.tsx";
import { Loading } from "./Loading.tsx";
import { Menu } from "./Menu.tsx";
import { Modal } from "./Modal.tsx";

// Unmounting runs each dialog's cleanup as well, which takes its panel off the module-level list
// in Modal.tsx. Without it a dialog would stay in that list and in the page during the next test.
afterEach(cleanup);

/** A button "open <name>" and the dialog that it opens. */
function Dialog({ name, blocking, children }: { name: string; blocking?: boolean; children?: ReactNode }) {
  // The dialog exists only while this is true, so closing means unmounting, and that is what runs
  // the cleanup which gives the focus back. The click on the button has already focused it when
  // Modal notes its opener.
  const [open, setOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        open {name}
      </button>
      {open && (
        <Modal labelledBy={name} blocking={blocking} onRequestClose={() => setOpen(false)}>
          <h2 id={name}>{name}</h2>
          {children}
          <button type="button" onClick={() => setOpen(false)}>
            close {name}
          </button>
        </Modal>
      )}
    </>
  );
}
/**
 * Gives null for a dialog that is gone, so a test can assert its absence. The name comes through
 * `aria-labelledby` from the heading inside.
 */
const dialog = (name: string) => screen.queryByRole("dialog", { name });
/**
 * Throws when there is no such button. A button behind a dialog is still found, since nothing
 * takes it out of the accessibility tree.
 */
const button = (name: string) => screen.getByRole("button", { name });

// The upper dialog is a React child of the lower one, so its key events bubble to the lower one's
// handler too, although both are drawn directly in the body. Only the check for the top dialog and
// `preventDefault` in `handleKey` keep one Escape from closing both.
test("Of two dialogs only the upper one answers to keys, and each gives the focus back", async () => {
  const user = userEvent.setup();
  render(
    <Dialog name="lower">
      <Dialog name="upper" />
    </Dialog>,
  );
  await user.click(button("open lower"));
  await user.click(button("open upper"));
  // The upper dialog has no other content, so its close button is the first tab stop and gets the
  // focus on opening.
  expect(button("close upper")).toBe(document.activeElement);

  await user.keyboard("{Escape}");
  expect([dialog("upper"), !!dialog("lower")]).toEqual([null, true]);
  expect(button("open upper")).toBe(document.activeElement);
  await user.keyboard("{Escape}");
  expect(dialog("lower")).toBeNull();
  expect(button("open lower")).toBe(document.activeElement);
});

// Three controls must be passed by, each for another reason: one is disabled through its fieldset,
// one is hidden through its parent, and one is a radio button whose group is already represented
// by the checked one.
test("Tab goes round over what can be reached and passes by the rest", async () => {
  const user = userEvent.setup();
  render(
    <Dialog name="form">
      <input aria-label="first" />
      <fieldset disabled>
        <input aria-label="locked" />
      </fieldset>
      <div hidden>
        <input aria-label="hidden" />
      </div>
      <input type="radio" name="level" aria-label="one" defaultChecked />
      <input type="radio" name="level" aria-label="two" />
    </Dialog>,
  );
  await user.click(button("open form"));
  const visited = [];
  // Each round notes the focus before it presses Tab, so the first entry is where the dialog put
  // the focus on opening and the fourth shows the wrap from the close button back to "first". The
  // last Tab goes unrecorded and leaves the focus on "one".
  for (let step = 0; step < 4; step += 1) {
    visited.push(document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent);
    await user.tab();
  }
  expect(visited).toEqual(["first", "one", "close form", "first"]);
  // Backwards from "one": the first press reaches "first", the second wraps round to the close
  // button.
  await user.tab({ shift: true });
  await user.tab({ shift: true });
  expect(button("close form")).toBe(document.activeElement);
});

// The menu is the last stop, so leaving it forwards has to wrap round to the text field rather
// than go on to whatever follows in the page.
test("Tab leaves a menu at the end of a dialog for the dialog's beginning", async () => {
  const user = userEvent.setup();
  render(
    <Modal labelledBy="x" onRequestClose={() => {}}>
      <input aria-label="first" />
      <Menu label="…" accessibleLabel="Actions" items={[{ id: "copy", label: "Copy", onSelect() {} }]} />
    </Modal>,
  );
  await user.click(button("Actions"));
  await user.tab();
  expect(screen.getByRole("textbox")).toBe(document.activeElement);
});

// With no tab stop inside, Modal focuses its own panel, which can take it because of
// `tabIndex={-1}`. Tab is pressed in both directions, since either could carry the focus out.
test("Without anything to focus, the dialog itself holds the focus", async () => {
  const user = userEvent.setup();
  render(
    <Modal labelledBy="x" onRequestClose={() => {}}>
      Đang lưu
    </Modal>,
  );
  await user.tab();
  await user.tab({ shift: true });
  expect(screen.getByRole("dialog")).toBe(document.activeElement);
});

// The close button would be the first tab stop, and the space or the Enter would press it. While
// an element with the class `ui-loading` is inside, Modal focuses the panel instead, where these
// keys do nothing.
test("What is typed while a dialog's fields load presses nothing", async () => {
  const user = userEvent.setup();
  render(
    <Dialog name="form">
      <Loading />
    </Dialog>,
  );
  await user.click(button("open form"));
  await user.keyboard("45 {Enter}");
  // Also proves that the dialog is still open: had it closed, the query would give null.
  expect(dialog("form")).toBe(document.activeElement);
});

test("A focus that was lost comes back with the next drawing, and keys reach the dialog until then", async () => {
  const close = vi.fn();
  const draw = (disabled: boolean) => (
    <Modal labelledBy="x" onRequestClose={close}>
      <button type="button" disabled={disabled}>
        save
      </button>
    </Modal>
  );
  const { rerender } = render(draw(false));
  // The focused button becomes disabled, and the effect that Modal runs after every drawing moves
  // the focus to the panel.
  rerender(draw(true));
  expect(screen.getByRole("dialog")).toBe(document.activeElement);
  // Now nothing has the focus, and no drawing follows that could bring it back. The key therefore
  // goes to the body, past the panel's own handler, and only the listener on the document can pass
  // it on.
  (document.activeElement as HTMLElement).blur();
  fireEvent.keyDown(document.body, { key: "Escape" });
  expect(close).toHaveBeenCalledTimes(1);
});

test("Nothing behind a dialog can take the focus", async () => {
  const user = userEvent.setup();
  render(<Dialog name="form" />);
  await user.click(button("open form"));
  // The focus event names the close button as the element that lost the focus. As that lies inside
  // the panel, it gets the focus back, not the panel as a whole.
  button("open form").focus();
  expect(button("close form")).toBe(document.activeElement);
});

// The mock never unmounts the dialog, so one instance goes through all the cases and the calls add
// up.
test("What closes a dialog", async () => {
  const user = userEvent.setup();
  const close = vi.fn();
  const draw = (blocking: boolean) => (
    <Modal labelledBy="x" blocking={blocking} onRequestClose={close}>
      <input
        aria-label="name"
        onKeyDown={(event) => event.key === "Escape" && event.altKey && event.preventDefault()}
      />
    </Modal>
  );
  const { rerender } = render(draw(true));
  const overlay = () => document.querySelector(".ui-overlay")!;
  await user.keyboard("{Escape}");
  await user.click(overlay());
  expect(close).not.toHaveBeenCalled();

  // From here on closing is allowed, so whatever is still ignored is ignored for a reason of its
  // own.
  rerender(draw(false));
  // Words being composed, a key that a control has used, and text marked from the inside out.
  fireEvent.keyDown(screen.getByRole("textbox"), { key: "Escape", isComposing: true });
  // The field's own handler runs first, as the event bubbles up from it, and prevents the default
  // for Alt+Escape; Modal then leaves the key alone.
  fireEvent.keyDown(screen.getByRole("textbox"), { key: "Escape", altKey: true });
  // Pressing in the field and letting go beside the dialog makes the browser report a click on the
  // overlay. Modal remembers where the press began, ignores that one click and forgets it again.
  fireEvent.mouseDown(screen.getByRole("textbox"));
  fireEvent.click(overlay());
  expect(close).not.toHaveBeenCalled();

  await user.click(overlay());
  // A click inside must not count. It also puts the focus in the field, so that the Escape after
  // it starts there.
  await user.click(screen.getByRole("textbox"));
  await user.keyboard("{Escape}");
  // One call from the overlay and one from Escape.
  expect(close).toHaveBeenCalledTimes(2);
});

// The two dialogs are siblings here, not nested, so their order comes only from the list that
// Modal keeps.
test("A dialog that closes below another one leaves the focus where it is; both together give it back", () => {
  const nothing = () => {};
  const draw = (lower: boolean, upper: boolean) => (
    <>
      <button type="button">opener</button>
      {lower && (
        <Modal labelledBy="a" onRequestClose={nothing}>
          <button type="button">lower</button>
        </Modal>
      )}
      {upper && (
        <Modal labelledBy="b" onRequestClose={nothing}>
          <button type="button">upper</button>
        </Modal>
      )}
    </>
  );
  const { rerender } = render(draw(false, false));
  button("opener").focus();
  rerender(draw(true, false));
  rerender(draw(true, true));
  // The upper dialog's opener was the button "lower", which goes away now. Closing the lower one
  // hands its own opener on to the upper one, and as it was not the top one, it moves no focus.
  rerender(draw(false, true));
  expect(button("upper")).toBe(document.activeElement);

  rerender(draw(false, false));
  button("opener").focus();
  rerender(draw(true, false));
  rerender(draw(true, true));
  // Both cleanups run in one commit. The focus must end on "opener" although the upper dialog was
  // opened from a button that vanishes with it.
  rerender(draw(false, false));
  expect(button("opener")).toBe(document.activeElement);

  // One takes the other's place.
  rerender(draw(true, false));
  // In one commit the old dialog's cleanup runs before the new one's layout effect. The focus is
  // thus back on "opener" when the new dialog notes where it came from.
  rerender(draw(false, true));
  expect(button("upper")).toBe(document.activeElement);
  rerender(draw(false, false));
  expect(button("opener")).toBe(document.activeElement);
});

test("A confirmation starts at its field, or at cancel, and cannot be closed while busy", async () => {
  const user = userEvent.setup();
  const [confirm, cancel] = [vi.fn(), vi.fn()];
  const draw = (busy: boolean, field?: ReactNode) => (
    <ConfirmDialog
      title="Xoá dự án"
      message="Xoá vĩnh viễn?"
      confirmLabel="Xoá"
      busy={busy}
      onConfirm={confirm}
      onCancel={cancel}
    >
      {field}
    </ConfirmDialog>
  );
  const { rerender, unmount } = render(draw(false));
  expect(button("Huỷ")).toBe(document.activeElement);
  expect(screen.getByRole("dialog", { name: "Xoá dự án", description: "Xoá vĩnh viễn?" })).toBeTruthy();
  await user.click(button("Xoá"));
  // The click above left the focus on the confirm button. It must stay there while busy: with a
  // `disabled` attribute on that button, Modal would move the focus to its panel.
  rerender(draw(true));
  expect(button("Xoá")).toBe(document.activeElement);
  await user.keyboard("{Escape}{Enter}");
  await user.click(document.querySelector(".ui-overlay")!);
  // The one confirmation is the click made before the dialog became busy; Escape, Enter and the
  // overlay add nothing.
  expect([confirm.mock.calls.length, cancel.mock.calls.length]).toEqual([1, 0]);
  // The starting focus is set when a dialog mounts, so the case with a field needs a new one;
  // drawing the old one again would not show it.
  unmount();

  render(draw(false, <input aria-label="name" />));
  expect(screen.getByRole("textbox")).toBe(document.activeElement);
});
