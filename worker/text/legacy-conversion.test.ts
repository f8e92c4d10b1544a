import { expect, test } from "vitest";
import { convertLegacyText, encodingOfFont, isTcvn3CapitalsFont, legacyRatioOf } from "./legacy-conversion.ts";
import { BYTE_TABLES, LEGACY_SIGN_CHARS, VNI_TABLE } from "./legacy-tables.ts";

test("the tables are whole", () => {
  expect(Object.values(BYTE_TABLES).map((table) => new Set(table.values()).size)).toEqual([74, 120, 134]);
  expect(new Set(VNI_TABLE.values())).toEqual(new Set(BYTE_TABLES.viscii.values()));
  expect(LEGACY_SIGN_CHARS.size).toBe(80);
});

test.each([
  ["tcvn3", "Ch\u00ad¬ng 1. Giíi thiÖu chung", "Chương 1. Giới thiệu chung"],
  ["tcvn3", "VIÖT NAM, Lª Th¸i", "VIỆT NAM, Lê Thái"],
  ["tcvn3", "Tæ QUèC", "TỔ QUỐC"],
  ["tcvn3", "Tæ quèc", "Tổ quốc"],
  ["tcvn3", "n-íc, nh- sau, TR-êNG", "nước, như sau, TRƯỜNG"],
  ["tcvn3", "2-a, 3b-a, (m-a), y = -u, Ha-Noi", "2-a, 3b-a, (m-a), y = -u, Ha-Noi"],
  ["tcvn3", "nước n-íc", "nước n-íc"],
  ["vni", "Baøi taäp thieát keá, ÑÖÔØNG, Aù", "Bài tập thiết kế, ĐƯỜNG, Aù"],
  ["vps", "Ti‰ng ViŒt", "Tiếng Việt"],
  ["viscii", "Tiªng Vi®t \x02", "Tiếng Việt Ẳ"],
] as const)("%s: %s", (encoding, text, converted) => expect(convertLegacyText(text, encoding)).toBe(converted));

test.each([
  [".VnTime", "tcvn3", false],
  ["ABCDEF+.VnTimeH,Bold", "tcvn3", true],
  ["VNI-Times", "vni", false],
  ["VNITimes", null, false],
  ["VPSTimes", "vps", false],
  ["Times VISCII", "viscii", false],
  ["Vntime", null, false],
])("font %s", (font, encoding, capitals) => {
  expect([encodingOfFont(font), isTcvn3CapitalsFont(font)]).toEqual([encoding, capitals]);
});

test("common symbols are no sign of a legacy encoding", () => {
  expect(["", "¸¸", "° × ÷ « » “é”"].map(legacyRatioOf)).toEqual([0, 1, 0]);
});
