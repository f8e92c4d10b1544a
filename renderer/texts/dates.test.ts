import { expect, test } from "vitest";
import { dateLabel, dateTimeLabel, monthLabel, parseInstant, RelativeTime, weekdayDateLabel } from "./dates.ts";

test("dates are read in Vietnam time", () => {
  const evening = "2024-12-31T17:30:00Z";
  expect([dateLabel(evening), dateTimeLabel(evening), monthLabel(evening), weekdayDateLabel(evening)]).toEqual([
    "01/01/2025",
    "00:30 01/01/2025",
    "tháng 1/2025",
    "Thứ Tư, 01/01/2025",
  ]);
});

test("only real instants are read", () => {
  expect(parseInstant("2024-05-01T08:30:00.5Z")).toBe(Date.UTC(2024, 4, 1, 8, 30, 0, 500));
  expect(parseInstant("2024-05-01T08:30:00.123456Z")).toBe(Date.UTC(2024, 4, 1, 8, 30, 0, 123));
  for (const text of [
    "2024-05-01 08:30:00Z",
    "2024-05-01T08:30:00+07:00",
    "2024-05-01T08:30:00.1234567Z",
    "2024-02-30T00:00:00Z",
    "2024-13-01T00:00:00Z",
    "2024-05-01T24:00:00Z",
  ]) {
    expect(() => parseInstant(text)).toThrow(new RangeError(`not an ISO instant: ${text}`));
  }
});

test.each([
  ["in a few seconds", [2025, 2, 10, 15, 0, 5], "Vừa xong"],
  ["59 minutes ago", [2025, 2, 10, 14, 1, 0], "59 phút trước"],
  ["61 minutes ago", [2025, 2, 10, 13, 59, 0], "1 giờ trước"],
  ["the last minute of yesterday", [2025, 2, 9, 23, 59, 0], "Hôm qua"],
  ["six days ago", [2025, 2, 4, 23, 0, 0], "6 ngày trước"],
  ["seven days ago", [2025, 2, 3, 12, 0, 0], "03/03/2025"],
] as const)("time that has passed: %s", (_, [year, month, day, hour, minute, second], label) => {
  const instant = new Date(year, month, day, hour, minute, second).toISOString();
  expect(RelativeTime(instant, new Date(2025, 2, 10, 15, 0, 0))).toBe(label);
});
