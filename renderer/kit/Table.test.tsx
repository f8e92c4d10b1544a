// @vitest-environment jsdom
// biome-ignore-all lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: a header as the table wants it.
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { createPortal } from "react-dom";
import { afterEach, expect, test, vi } from "vitest";
import { Table, TableCell, TableHead, TableRow } from "./Table.tsx";

afterEach(cleanup);

test("A row can be pressed; the controls inside it stay their own", async () => {
  const user = userEvent.setup();
  const [open, remove] = [vi.fn(), vi.fn()];
  render(
    <Table label="Ma trận đề" columns="1fr 36px">
      <TableHead>
        Chủ đề
        <span role="columnheader">Xoá</span>
      </TableHead>
      <TableRow onClick={open} selected>
        <TableCell>Mệnh đề</TableCell>
        <TableCell>
          <button type="button" onClick={remove}>
            Xoá
          </button>
          {createPortal(<p>dialog</p>, document.body)}
        </TableCell>
      </TableRow>
    </Table>,
  );
  // The bare words were wrapped in a column header; the span brought its own role and was not
  // wrapped again.
  expect(screen.getAllByRole("columnheader").map((header) => header.textContent)).toEqual(["Chủ đề", "Xoá"]);
  const calls = () => [open.mock.calls.length, remove.mock.calls.length];

  await user.tab();
  // The row itself has the focus, and Enter and the space each press it once.
  await user.keyboard("{Enter} ");
  expect(calls()).toEqual([2, 0]);
  await user.tab();
  // Now the button has the focus: both keys press it, and the row ignores keys that start in a
  // control.
  await user.keyboard("{Enter} ");
  await user.click(screen.getByRole("button"));
  // React passes this click on to the row, though the paragraph lies in the body. The row counts
  // only targets that its own element contains.
  await user.click(screen.getByText("dialog"));
  expect(calls()).toEqual([2, 3]);
  await user.click(screen.getByText("Mệnh đề"));
  expect(calls()).toEqual([3, 3]);
});
