import { expect, test } from "vitest";
import {
  formatDecimal,
  formatInteger,
  formatMoneyRounded,
  formatPercent,
  initials,
  profileOf,
  roundDecimalString,
} from "./formats.ts";

test.each([
  ["1234567.500000", "1.234.567,5"],
  ["0.000000", "0"],
  ["12.050000", "12,05"],
  ["-123456", "-123.456"],
  [".5", "0,5"],
])("formatDecimal(%s)", (amount, text) => expect(formatDecimal(amount)).toBe(text));

test.each([
  ["999.5", "1000"],
  ["1999.49", "1999"],
  ["-2.5", "-3"],
  ["-0.4", "0"],
  ["007.6", "8"],
  ["99999999999999.999999", "100000000000000"],
])("roundDecimalString(%s)", (amount, text) => expect(roundDecimalString(amount)).toBe(text));

test("amounts, counts and shares", () => {
  expect(formatMoneyRounded("9999.990000")).toBe("10.000 ₫");
  expect([999, 1_000_000].map(formatInteger)).toEqual(["999", "1.000.000"]);
  expect([formatPercent("12.5"), formatPercent(null)]).toEqual(["12,5%", ""]);
});

test.each([
  ["  nguyễn  văn an ", "NV"],
  ["- 12", "1"],
  ["𝒜b", "𝒜"],
  ["", "LX"],
  ["!? …", "LX"],
])("initials of “%s”", (name, letters) => expect(initials(name)).toBe(letters));

test("a profile without a name shows the account's", () => {
  const profile = { name: null, honorific: "co", avatar: null } as const;
  expect(profileOf({ profile, accountName: "Lê An" })).toEqual({ ...profile, name: "Lê An" });
  expect(profileOf({ accountName: null })).toEqual({ name: null, honorific: null, avatar: null });
});
