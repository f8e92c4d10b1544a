import { expect, test } from "vitest";
import { greetingName, timeOfDay } from "./greeting.ts";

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
