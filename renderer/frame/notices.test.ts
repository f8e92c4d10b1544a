// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { UsageView } from "#core/app/session.ts";
import { budgetAlert, offlineBannerText, showOnce } from "./notices.ts";

// The steps build on each other: the key stored by the first `showOnce` is what the later calls
// meet.
test("the budget speaks up once for each month and level", () => {
  // 17:00 UTC on 28 February is midnight on 1 March in Vietnam, the start of a month there.
  const usage = { monthStart: "2025-02-28T17:00:00Z", budget: "100.000000", enforcement: "block" };
  const view = (level: string) => ({ usage: { ...usage, level } }) as UsageView;
  expect([budgetAlert(null), budgetAlert(view("ok"))]).toEqual([null, null]);
  const [near, over] = [budgetAlert(view("near"))!, budgetAlert(view("over"))!];
  expect(over.text).toMatch(/^Đơn vị đã dùng hết ngân sách/);
  // The second "near" is refused because its key is stored; "over" passes because the level is
  // part of the key.
  expect([near, near, over].map(({ key }) => showOnce(key))).toEqual([true, false, true]);
  // The "near" key is already stored, yet a storage that throws must lead to true.
  vi.spyOn(Storage.prototype, "getItem").mockImplementation(() => {
    throw new Error("no storage");
  });
  expect(showOnce(near.key)).toBe(true);
});

test("the offline banner says since when, in Vietnam time", () => {
  const rest = "Trợ lý cần mạng để trả lời, việc trên máy vẫn làm được.";
  expect(offlineBannerText({ online: true, offlineSince: null })).toBeNull();
  expect(offlineBannerText({ online: false, offlineSince: null })).toBe(`Mất mạng. ${rest}`);
  // Vietnam is seven hours ahead of UTC, so 01:05 becomes 08:05 on the same day.
  expect(offlineBannerText({ online: false, offlineSince: "2025-03-01T01:05:00Z" })).toBe(
    `Mất mạng từ 08:05 01/03/2025. ${rest}`,
  );
});
