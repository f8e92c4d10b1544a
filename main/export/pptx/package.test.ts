/*
 * Builds decks with deckToPptx and reads the zipped result back. One deck packs many odd values
 * together, is checked as a whole by packageProblems and then part by part against the expected
 * XML. The others vary a minimal deck, to see what leaving out the texts does and which inputs are
 * refused.
 */
import { unzipSync } from "fflate";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { SlideTextBox } from "../../host/slide-text-box.ts";
import { packageParts, packageProblems } from "../../testing/office-package.ts";
import { deckToPptx, type PptxInput } from "./package.ts";

/**
 * A real PNG, since checkInput compares the first eight bytes.
 */
const png = new Uint8Array(
  await sharp({ create: { width: 16, height: 9, channels: 3, background: "red" } })
    .png()
    .toBuffer(),
);
const deck: PptxInput = { images: [png], notes: [""], title: "Bài 1", draft: false, phong: null };

test("odd texts and measures make a valid presentation", async () => {
  // Each value needs correcting: a control character that XML forbids, a size below the minimum,
  // lower-case hex that becomes black, and a font name of 71 characters with a quote.
  const run = { t: "a < b\u0001", px: 0.5, color: "ff0000", font: `"${"F".repeat(70)}` };
  const runs = [run, { ...run, br: true }, { ...run, px: 6000, b: true, shift: "sub" as const }, { ...run, br: true }];
  const box: SlideTextBox = { x: -4, y: 10, w: 100, h: 20, indent: 2, lh: 9000, align: "just", runs };
  const bytes = await deckToPptx({
    ...{ images: [png, png], notes: ["một & hai\n\nba\u000b", ""], texts: [[box, { ...box, runs: [] }], []] },
    ...{ title: "A & B", draft: true, phong: { tieuDe: "Lora", than: "A&B" } },
  });
  expect(await packageProblems(bytes, "pptx")).toEqual([]);
  expect(unzipSync(bytes)["ppt/media/image2.png"]).toEqual(png);

  const parts = packageParts(bytes);
  // The piece before the first text box holds the picture, the next one the first box.
  const [picture, first] = parts["ppt/slides/slide1.xml"]!.split("<p:sp>");
  expect(picture).toContain('name="Slide 1" descr="Slide 1 · VELMORA"');
  expect(first).toMatch(
    /name="Chữ 1".*<a:off x="0" y="95250"\/>.*sz="100".*val="000000".*a &lt; b<.*sz="400000" b="1"/,
  );
  // Two breaks make three paragraphs, the last one empty. Only the first is indented, by 2 × 9525.
  expect([first!.match(/<a:p>/g)!.length, first!.match(/indent="19050"/g)!.length]).toEqual([3, 1]);
  // This slide's list of texts is empty, but the deck has texts, so it fades too.
  expect(parts["ppt/slides/slide2.xml"]).toContain("<p:fade/>");
  expect(parts["ppt/notesSlides/notesSlide1.xml"]!.match(/<a:p>/g)).toHaveLength(3);
  const placeholders = (path: string) => parts[path]!.match(/<p:ph [^>]*>/g);
  expect(placeholders("ppt/notesMasters/notesMaster1.xml")).toEqual(placeholders("ppt/notesSlides/notesSlide2.xml"));
});

test("a deck without texts has no transitions", async () => {
  expect(packageParts(await deckToPptx(deck))["ppt/slides/slide1.xml"]).not.toContain("transition");
});

test.each([
  [{ notes: ["", ""] }, "1 images for 2 notes"],
  [{ images: [], notes: [] }, "a deck needs at least one slide"],
  [{ images: [png, Uint8Array.of(255, 216, 255)], notes: ["", ""] }, "the image of slide 2 is not a PNG"],
])("refused: %#", (change, message) =>
  expect(deckToPptx({ ...deck, ...change })).rejects.toThrow(`deckToPptx: ${message}`),
);
