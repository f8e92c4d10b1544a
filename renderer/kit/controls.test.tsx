// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { AppMenuButton } from "../frame/AppMenuButton.tsx";
import { installFakeBridge } from "../testing/fake-bridge.ts";
import { Avatar } from "./Avatar.tsx";
import { Button } from "./Button.tsx";
import { Card } from "./Card.tsx";
import { Input } from "./Input.tsx";
import { Progress } from "./Progress.tsx";
import { Stepper } from "./Stepper.tsx";

afterEach(cleanup);

// The first click proves that the button works and sends the form. Each blocked round then tries a
// click and Enter, since either could submit.
test("A button at work keeps the focus, ignores clicks and does not send its form", async () => {
  const user = userEvent.setup();
  const [click, submit] = [vi.fn(), vi.fn((event) => event.preventDefault())];
  const draw = (props: { busy?: boolean; "aria-disabled"?: "true" }) => (
    <form onSubmit={submit}>
      <Button type="submit" onClick={click} {...props}>
        Lưu
      </Button>
    </form>
  );
  const { rerender } = render(draw({}));
  const button = screen.getByRole<HTMLButtonElement>("button", { name: "Lưu" });
  await user.click(button);
  // Blocked by `busy` or by the caller's own `aria-disabled`, the button must behave alike.
  for (const blocked of [{ busy: true }, { "aria-disabled": "true" as const }]) {
    rerender(draw(blocked));
    await user.click(button);
    await user.keyboard("{Enter}");
    // The real `disabled` has to stay off, and the focus stays on the button; only `ariaDisabled`
    // tells of the block.
    expect([button.disabled, button.ariaDisabled, document.activeElement]).toEqual([false, "true", button]);
  }
  // One call each, both from the click before the blocked rounds.
  expect([click.mock.calls.length, submit.mock.calls.length]).toEqual([1, 1]);
});

test("A field says what is wrong with it", () => {
  // `error` is a bare flag here, so the words that explain it come from the hint, which has to be
  // linked as the field's description.
  render(<Input label="Số mã đề" required error hint="Số mã đề phải từ 1 đến 24." />);
  const field = screen.getByRole("textbox", { name: "Số mã đề", description: "Số mã đề phải từ 1 đến 24." });
  expect([field.ariaInvalid, field.ariaRequired]).toEqual(["true", "true"]);
});

test("A closed card shows its summary in place of the subtitle", async () => {
  const user = userEvent.setup();
  render(
    <Card title="Tên bài dạy" subtitle="Không ghi tên học sinh." summary="Mệnh đề" collapsible defaultOpen={false}>
      <p>body</p>
    </Card>,
  );
  const toggle = screen.getByRole("button", { name: "Tên bài dạy", expanded: false });
  expect(screen.getByRole("region", { name: "Tên bài dạy" }).textContent).toContain("Mệnh đề");
  // The body stays in the page while the card is closed. It lies in a hidden element whose id the
  // toggle names in `aria-controls`.
  expect(screen.getByText("body").closest("[hidden]")?.id).toBe(toggle.getAttribute("aria-controls"));
  await user.click(toggle);
  expect(screen.getByText("Không ghi tên học sinh.")).toBeTruthy();
  expect(screen.getByText("body").closest("[hidden]")).toBeNull();
});

// A number is held between 0 and 100, so 135.2 fills 100% and -3 fills 0%. Text that is no number
// fills nothing, whatever the level; only for null does the level decide.
test.each([
  ["135.2", "over", "100%"],
  ["87.50", "near", "87.5%"],
  ["-3", "ok", "0%"],
  ["n/a", "near", "0%"],
  [null, "near", "0%"],
  [null, "over", "100%"],
] as const)("Progress of %s at level %s fills %s", (ratio, level, width) => {
  const { container } = render(<Progress ratio={ratio} level={level} />);
  expect(container.querySelector<HTMLElement>(".ui-progress__fill")?.style.width).toBe(width);
});

// The star marks the current step, and the last column counts the done ones. At "export" two steps
// lie before it, but "questions" has a count of 0, which leaves one. "elsewhere" matches no step,
// so nothing is current or done.
test.each([
  ["questions", ["1. Thiết lập", "2. Câu hỏi (0)*", "3. Xuất"], 1],
  ["export", ["1. Thiết lập", "2. Câu hỏi (0)", "3. Xuất*"], 1],
  ["elsewhere", ["1. Thiết lập", "2. Câu hỏi (0)", "3. Xuất"], 0],
])("The stepper at %s", (value, names, done) => {
  const choose = vi.fn();
  const steps = [
    { value: "setup", label: "Thiết lập" },
    { value: "questions", label: "Câu hỏi", count: 0 },
    { value: "export", label: "Xuất" },
  ];
  const { container } = render(<Stepper label="Các bước" steps={steps} value={value} onChange={choose} />);
  const buttons = screen.getAllByRole("button");
  expect(buttons.map((button) => button.ariaLabel + (button.ariaCurrent === "step" ? "*" : ""))).toEqual(names);
  expect(container.querySelectorAll(".ui-stepper__step--done").length).toBe(done);
  // The third step answers in each row, also where it is the current one.
  fireEvent.click(buttons[2]!);
  expect(choose).toHaveBeenCalledWith("export");
});

test("The application's menu opens at whole pixels inside the window", async () => {
  const bridge = installFakeBridge({ showAppMenu: () => ({}) });
  render(<AppMenuButton compact />);
  const button = screen.getByRole("button", { name: "Menu ứng dụng" });
  // jsdom does no layout and would report zeros, so the test supplies a position: -0.4 has to
  // become 0 and 43.6 has to become 44.
  button.getBoundingClientRect = () => ({ left: -0.4, bottom: 43.6 }) as DOMRect;
  fireEvent.click(button);
  expect(bridge.inputsOf("showAppMenu")).toEqual([{ x: 0, y: 44 }]);
});

// Of three words only the first two give a letter, in upper case; a single word gives one, and a
// blank name falls back to "LX".
test.each([
  ["nguyễn văn an", "NV"],
  ["Đào", "Đ"],
  ["  ", "LX"],
])("Without a picture, the avatar of %j shows %s", (name, letters) => {
  expect(render(<Avatar name={name} src={null} />).container.textContent).toBe(letters);
});
