import { readdirSync, readFileSync } from "node:fs";
import { PDFDocument } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { paragraph } from "#render/nodes.ts";
import { blankPdf } from "../testing/exports.ts";
import { printToPdfStable } from "./pdf.ts";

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
