/*
 * Runs the OCR engine with its language data on printed pages and generated landscapes, and reads
 * the words back from its TSV. Full recognition is compared word for word, while a probe only
 * answers whether a picture holds text. The last cases test that decision alone, on handwritten
 * TSV.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { pictureLooksLikeText } from "#core/picture/classify.ts";
import { paintGray, toPgm } from "#core/picture/gray.ts";
import { landscape } from "#core/testing/pictures.ts";
import { resolveDocumentResources } from "#main/documents/engine/resources.ts";
import { printedPage } from "../testing/printed-page.ts";
import { OcrEngine, probeHoldsText } from "./engine.ts";
import { parseTsv } from "./tsv.ts";

const resources = resolveDocumentResources({ isPackaged: false });

/**
 * The default limit of a minute keeps a slow probe from running out of time, which would count as
 * text. The engine is closed even when an assertion fails.
 */
function testEngine(probeMs = 60_000, vieData = resources.vieData) {
  const engine = OcrEngine({ ...resources, vieData }, { probeMs });
  onTestFinished(engine.close);
  return engine;
}

test("recognises Vietnamese, also after an image that it could not decode", async () => {
  const engine = testEngine();
  await expect(engine.recognize(Uint8Array.of(1, 2, 3), vi.fn())).rejects.toThrow("could not decode the image");
  const words = parseTsv(await engine.recognize(toPgm(await printedPage(["Kế hoạch bài dạy"])), vi.fn()));
  expect(words.map(({ text }) => text).join(" ")).toBe("Kế hoạch bài dạy");
});

test("a page that lies askew on a dark desk is read", async () => {
  const lines = ["Kế hoạch bài dạy môn Toán lớp mười", "Tập hợp và mệnh đề", "Học sinh đọc kỹ đề bài rồi làm"];
  const page = await printedPage(lines);
  const desk = paintGray({ width: 1000, height: 900 }, (x, y) => {
    // Each column is shifted down by 0.12 of its x, so the page drops 120 pixels over a width of
    // 1000, a slope of about 7 degrees.
    const row = Math.round(y - 300 - 0.12 * x);
    return row >= 0 && row < page.height ? page.data[row * 1000 + x]! : 80;
  });
  const words = parseTsv(await testEngine().recognize(toPgm(desk), vi.fn()));
  expect(words.map(({ text }) => text).join(" ")).toBe(lines.join(" "));
});

test("a probe tells a photograph with a sign from one without", async () => {
  const [engine, beat] = [testEngine(), vi.fn()];
  const [sign, view] = [await printedPage(["Trường học thân thiện"]), landscape(1000, 700)];
  const withSign = paintGray(view, (x, y) => (y < sign.height ? sign : view).data[y * 1000 + x]!);
  // The quick classifier misses the sign, so the true answer below has to come from recognition.
  expect(pictureLooksLikeText(withSign)).toBe(false);
  expect(await engine.holdsText(withSign, beat)).toBe(true);
  beat.mockClear();
  expect([await engine.holdsText(view, beat), beat.mock.calls.length]).toEqual([false, 2]);
  // The mock is not cleared after the first view, so its 2 beats are still counted; the wider
  // picture adds 3.
  expect([await engine.holdsText(landscape(1100, 700), beat), beat.mock.calls.length]).toEqual([false, 2 + 3]);
});

test("a probe that runs out of time counts as text, and the next one gets a new thread", async () => {
  const [engine, beat] = [testEngine(0), vi.fn()];
  // A landscape of this size gives false when there is time, so true here comes from the limit of
  // 0.
  expect(await engine.holdsText(landscape(1000, 700), beat)).toBe(true);
  expect(await engine.holdsText(landscape(1000, 700), beat)).toBe(true);
  expect(beat).toHaveBeenCalledTimes(2);
});

// Unlike a timeout, a missing language file must reject, not pass as text.
test("a probe thread that cannot start is a failure, not a hang", () =>
  expect(testEngine(60_000, "missing.gz").holdsText(landscape(100, 70), vi.fn())).rejects.toThrow("ENOENT"));

test.each([
  [["ab:90"], false],
  [["ab:90", "c:50"], true],
  [["ab:90", "c:49", "--:99"], false],
  [["đến:-1"], true],
])("the words %j are text: %s", (words, holds) => {
  // Reversing "ab:90" puts the confidence before the word, as in the last two TSV columns. Level 5
  // marks a word.
  const rows = words.map((word) => `5\t1\t1\t1\t1\t1\t0\t0\t9\t9\t${word.split(":").reverse().join("\t")}`);
  // The level 4 row is a line, and its text must not count, or the false cases would fail.
  expect(probeHoldsText(parseTsv(["4\t1\t1\t1\t1\t0\t0\t0\t9\t9\t-1\tdòng", ...rows].join("\n")))).toBe(holds);
});
