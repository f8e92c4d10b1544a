import { expect, test } from "vitest";
import { Greeting, greetingName, timeOfDay } from "./greeting.ts";

test.each([
  [" nguyễn  văn an ", "thay", { text: "thầy An", subject: true }],
  ["NGUYỄN VĂN AN", null, { text: "Nguyễn Văn An", subject: false }],
  ["Nguyễn văn An", null, { text: "Nguyễn văn An", subject: false }],
  ["  ", "co", { text: "thầy cô", subject: true }],
  [null, null, { text: "thầy cô", subject: true }],
] as const)("%s, %s", (name, honorific, greeting) => expect(greetingName(name, honorific)).toEqual(greeting));

test("parts of the day", () => {
  const at = (hour: number, minute = 0) => timeOfDay(new Date(2025, 0, 1, hour, minute));
  expect([at(4, 59), at(5), at(10, 59), at(11), at(12, 59), at(13), at(17, 59), at(18)]).toEqual([
    "evening",
    "morning",
    "morning",
    "noon",
    "noon",
    "afternoon",
    "afternoon",
    "evening",
  ]);
});

test.each([
  ["nguyễn văn an", "thay", 7, "Lessora sẵn sàng hỗ trợ thầy An"],
  [null, null, 6, "Lessora sẵn sàng hỗ trợ thầy cô"],
  ["Nguyễn Thị Hoa", null, 2, "Chào buổi sáng, Nguyễn Thị Hoa"],
  ["Công Tằng Tôn Nữ Phương Thảo An", null, 1, "Xin chào, Công Tằng Tôn Nữ Phương Thảo An"],
] as const)("the lines for %s, %s", (name, honorific, count, last) => {
  const lines = Array.from({ length: 101 }, (_, n) =>
    Greeting(name, honorific, new Date(2025, 0, 1, 8), () => n / 100),
  );
  expect([new Set(lines).size, lines.at(-1)]).toEqual([count, last]);
});
