/*
 * Builds the smallest PNG and JPEG headers that the planner can read and checks what it plans from
 * them, so no real picture is decoded. One table holds the planned size and whether it is the full
 * one, the other the refusals with the error's name and message.
 */
import { expect, test } from "vitest";
import { planImageDecode } from "./decode-plan.ts";

const u16 = (value: number) => [value >> 8, value & 255];
const u32 = (value: number) => [0, 0, ...u16(value)];
/**
 * The last four bytes stand where a PNG chunk has its checksum; they stay zero, so these bytes
 * suit only a reader that does not verify it.
 */
const chunk = (type: string, data: number[]) => [...u32(data.length), ...Buffer.from(type), ...data, ...u32(0)];
const TURNED = chunk("eXIf", [77, 77, 0, 42, ...u32(8), ...u16(1), ...u16(274), ...u16(3), ...u32(1), ...u16(6), 0, 0]);

const png = (width: number, height: number, ...chunks: number[][]) =>
  Uint8Array.from([
    0x89,
    80,
    78,
    71,
    13,
    10,
    26,
    10,
    ...chunk("IHDR", [...u32(width), ...u32(height)]),
    ...chunks.flat(),
  ]);
const jpeg = (width: number, height: number) =>
  Uint8Array.of(0xff, 0xd8, 0xff, 0xc0, 0, 17, 8, ...u16(height), ...u16(width), 3, 0, 0);

// 20,000 × 14,000 is exactly the 280,000,000 pixels allowed. TURNED swaps the sides before the
// image data, and has no effect after it.
test.each([
  [png(20_000, 14_000), "ocr", [3600, 2520, false]],
  [png(6000, 6000), "ocr", [6000, 6000, true]],
  [png(4000, 3000, TURNED), "view", [1200, 1600, false]],
  [png(4000, 3000, chunk("IDAT", []), TURNED), "view", [1600, 1200, false]],
  [jpeg(10_000, 8000), "ocr", [6250, 5000, false]],
  [jpeg(10_000, 8000), "view", [2500, 2000, false]],
  [jpeg(1200, 900), "view", [1200, 900, true]],
] as const)("plan %#", (bytes, mode, [width, height, whole]) =>
  expect(planImageDecode(bytes, mode)).toMatchObject({ width, height, whole }),
);

// Even one eighth of 65,000 × 65,000 has 66 million pixels.
test.each([
  [png(20_000, 14_001), "the image is too large to decode"],
  [jpeg(65_000, 65_000), "the image is too large to decode"],
  [png(0, 10), "not an image file"],
  [Buffer.from("GIF89a"), "not an image file"],
])("refusal %#", (bytes, message) =>
  expect(() => planImageDecode(bytes, "view")).toThrow(expect.objectContaining({ name: "PageRefused", message })),
);
