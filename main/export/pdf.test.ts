import { readdirSync, readFileSync } from "node:fs";
import { PDFDocument } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import type { PrintDocument } from "#core/artifact/print-document.ts";
import { range } from "#core/base/lists.ts";
import { testFolder } from "#data/testing/store.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { paragraph } from "#render/nodes.ts";
import { blankPdf } from "../testing/exports.ts";
import { printDocuments, printToPdfStable } from "./pdf.ts";

test.each([
  [[1, 1], ["00", "01"], 1],
  [[9, 10, 10], ["00", "09", "10"], 10],
  [[9, 10, 9], ["00", "09", "10"], "EXPORT_FAILED"],
])("passes that count %j pages print the totals %j", async (counts, totals, outcome) => {
  const dir = testFolder();
  const printed: string[] = [];
  async function printToPdf(path: string) {
    printed.push(/lx-doc-pages">(\d+)/.exec(readFileSync(path, "utf8"))![1]!);
    return { pdf: await blankPdf(counts[printed.length - 1]!), pages: null };
  }
  const result = await printToPdfStable(
    { shell: { printToPdf }, dir },
    { kind: "code", code: 101, footer: "Mã đề 101", blocks: [paragraph([], { t: "pages" })] },
    { css: "", watermark: NO_WATERMARK, title: "Đề" },
  ).then(
    async (pdf) => (await PDFDocument.load(pdf)).getPageCount(),
    (error) => error.code,
  );
  expect([printed, result, readdirSync(dir)]).toEqual([totals, outcome, []]);
});

/** Prints twelve papers, of which the n-th has 12 - n pages. */
function printPapers(hanging?: number) {
  const begun = new Set<number>();
  async function printToPdf(path: string) {
    const at = Number(/<title>Đề · (\d+)/.exec(readFileSync(path, "utf8"))![1]);
    begun.add(at);
    if (at === hanging) throw new Error("no answer");
    return { pdf: await blankPdf(12 - at), pages: null };
  }
  const papers = range(12).map((at): PrintDocument => ({ kind: "code", code: 101 + at, footer: `${at}`, blocks: [] }));
  const options = { css: "", watermark: NO_WATERMARK, title: "Đề" };
  return { begun, printed: printDocuments({ shell: { printToPdf }, dir: testFolder() }, papers, options) };
}

test("papers that are printed side by side keep their order", async () => {
  expect((await printPapers().printed).pages).toEqual(range(12).map((at) => 12 - at));
});

test("a print that fails ends the export without waiting for all the other papers", async () => {
  const { begun, printed } = printPapers(0);
  await expect(printed).rejects.toThrow("no answer");
  expect(begun.has(11)).toBe(false);
});
