// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeProject } from "../../testing/fake-projects.ts";
import { CreateProjectDialog } from "./CreateProjectDialog.tsx";

afterEach(cleanup);

const createButton = () => screen.getByRole<HTMLButtonElement>("button", { name: "Tạo dự án" });
const nameField = () => screen.getByRole<HTMLInputElement>("textbox", { name: "Tên dự án" });
/**
 * The sentence that appMessages builds around the field's label; its presence is how the tests see
 * that a name is marked wrong.
 */
const hint = "Dữ liệu chưa hợp lệ ở trường Tên dự án. Sửa rồi thử lại.";

// The length limit counts characters, not UTF-16 units: 200 script letters take 400 units and
// still pass, while 201 plain letters fail. A blank name disables the button without an error,
// since nothing wrong has been typed yet.
test.each([
  ["blank", "   ", { ready: false, wrong: false }],
  ["200 characters of two units each", "𝒜".repeat(200), { ready: true, wrong: false }],
  ["201 characters", "a".repeat(201), { ready: false, wrong: true }],
  ["half a character", "Toán \ud83d", { ready: false, wrong: true }],
])("a project's name: %s", (_, name, { ready, wrong }) => {
  render(<CreateProjectDialog prefill={null} onCreated={() => {}} onCancel={() => {}} />);
  // With a level chosen, the name alone decides whether the button is enabled.
  fireEvent.click(screen.getByRole("radio", { name: "Phổ thông" }));
  fireEvent.change(nameField(), { target: { value: name } });
  expect(createButton().disabled).toBe(!ready);
  expect(screen.queryByText(hint) !== null).toBe(wrong);
});

test("Enter creates the project once, under its trimmed name; a refusal leaves the dialog open", async () => {
  const user = userEvent.setup();
  const onCreated = vi.fn();
  const bridge = installFakeBridge({
    createProject: () => {
      throw refusal("STORE_FAILED");
    },
  });
  render(<CreateProjectDialog prefill={null} onCreated={onCreated} onCancel={() => {}} />);
  await user.type(nameField(), " Toán 10A1 {Enter}");
  // The name is valid but no level is chosen, so Enter must not reach the bridge.
  expect(bridge.calls).toEqual([]);

  await user.click(screen.getByRole("radio", { name: "Học phần" }));
  await user.type(nameField(), "{Enter}");
  expect((await screen.findByRole("alert")).textContent).toContain("kho dữ liệu");
  expect(onCreated).not.toHaveBeenCalled();

  const project = fakeProject(0);
  // Swapping the handler lets the same open dialog try again, with the level and the untrimmed
  // name still in place.
  bridge.handlers.createProject = () => project;
  // The second Enter arrives with the dialog still mounted, because onCreated is a mock that
  // closes nothing; it must not create a second project.
  await user.type(nameField(), "{Enter}{Enter}");
  await expect.poll(() => onCreated.mock.calls).toEqual([[project]]);
  // Index 0 is the refused attempt, index 1 the one that succeeded.
  expect(bridge.inputsOf("createProject")[1]).toEqual({ level: "course", name: "Toán 10A1" });
});

// A blank name discards the whole proposal, its level included, so the radio is unchecked as well.
test.each([
  ["a proposal of the assistant is marked as one", "Toán 10", true],
  ["a proposal without a name is none", "  ", false],
])("%s", (_, name, isProposal) => {
  render(<CreateProjectDialog prefill={{ level: "course", name }} onCreated={() => {}} onCancel={() => {}} />);
  expect(screen.queryByText("Trợ lý gợi ý, thầy cô soát lại trước khi tạo.") !== null).toBe(isProposal);
  expect(screen.getByRole<HTMLInputElement>("radio", { name: "Học phần" }).checked).toBe(isProposal);
  expect(nameField().value).toBe(isProposal ? name : "");
  expect(createButton().disabled).toBe(!isProposal);
});
