// @vitest-environment jsdom
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { AnswerFileCard } from "../assistant/answer/AnswerFileCard.tsx";
import { installFakeBridge, refusal } from "../testing/fake-bridge.ts";
import { fakeSession } from "../testing/fake-projects.ts";
import { appTexts } from "../texts/app-texts.ts";
import { ShellBanners } from "./ShellBanners.tsx";

afterEach(cleanup);

const exportId = "00000000-0000-4000-8000-000000000001";
const file = { loai: "docx", ten: "Phiếu học tập", markdown: "Câu 1" } as const;
/**
 * The banners stay mounted while `card` switches the answer card on and off. Taking the card away
 * plays the teacher leaving the place where the export began.
 */
const shown = (card: boolean) => (
  <>
    <ShellBanners route={{ screen: "projects", params: {} }} session={fakeSession} usage={null} />
    {card && <AnswerFileCard file={file} messageId={1} running={false} />}
  </>
);

// Each row gives the ending, the ARIA role expected of the banner and its text: a failure
// interrupts as an alert, a success is a status.
test.each([
  ["fails", "alert", appTexts.exportFailed],
  ["succeeds", "status", "Đã lưu phieu.docx."],
])(
  "an export that %s after the teacher has left is told above the next screen, until she closes it",
  async (end, role, text) => {
    // A promise settled by hand keeps the export pending until the card is gone. An immediate
    // answer would reach the card while it is still mounted.
    const ended = Promise.withResolvers<{ saved: true; fileName: string; exportId: string }>();
    installFakeBridge({ saveAnswerFile: () => ended.promise });
    const { rerender } = render(shown(true));
    await userEvent.click(screen.getByRole("button", { name: "Tải xuống" }));
    rerender(shown(false));
    // Settled only after the rerender, so the result finds no card to show it and must come up in
    // the banners.
    if (end === "fails") ended.reject(refusal("EXPORT_FAILED"));
    else ended.resolve({ saved: true, fileName: "phieu.docx", exportId });
    expect((await screen.findByRole(role)).textContent).toBe(text);
    await userEvent.click(screen.getByRole("button", { name: "Đóng thông báo" }));
    expect(screen.queryByRole(role)).toBeNull();
  },
);

// Here the card stays mounted until the answer arrives. Card and banners are both on the page, so
// exactly one match means that the banners kept quiet.
test("a result that the teacher sees in its place is not told twice", async () => {
  installFakeBridge({ saveAnswerFile: () => ({ saved: true, fileName: "phieu.docx", exportId }) });
  render(shown(true));
  await userEvent.click(screen.getByRole("button", { name: "Tải xuống" }));
  expect(await screen.findAllByText(/Đã lưu/)).toHaveLength(1);
});
