/** The largest export that teachers make, 24 codes of 40 questions, against the bare work of the browser and the library. */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Document, Packer, Paragraph, Table, TableCell, TableRow } from "docx";
import type { PrintBlock, PrintInline } from "#core/artifact/print-document.ts";
import { findBrowser } from "#desktop/find-browser.ts";
import { HiddenWindows } from "#desktop/hidden-windows.ts";
import { renderDocumentHtml } from "#main/export/html.ts";
import { writeDocx } from "#main/export/office-files.ts";
import { printDocuments } from "#main/export/pdf.ts";
import { PrintAssets } from "#main/export/print-assets.ts";
import { PrintServices } from "#main/windows/print-services.ts";
import { examDocuments } from "#render/exam/print-set.ts";
import { inlineText } from "#render/nodes.ts";
import { fullExam } from "#render/testing/exam.ts";
import type { Row } from "./row.ts";

/**
 * Built once when the module loads, so making the exam counts for neither side.
 */
const { codes } = examDocuments(fullExam(2));
const job = { watermark: { draft: true, school: "THPT Chu Văn An" }, title: "Đề" };
const assets = PrintAssets({ isPackaged: false });

/**
 * These three are set by the setup of the PDF row. The DOCX row works in memory and needs none of
 * them.
 */
let dir: string;
let windows: HiddenWindows;
let shell: ReturnType<typeof PrintServices>;
/**
 * The setup writes these files and the baseline prints them, so both must form the name in the
 * same way.
 */
const pageFile = (code: number | null) => join(dir, `${code}.html`);

const plainParagraph = (content: PrintInline[]) => new Paragraph(inlineText(content));
/**
 * Three levels of arrays: rows, the cells of a row, and the inline content of a cell.
 */
const plainTable = (rows: PrintInline[][][]) =>
  new Table({
    rows: rows.map(
      (cells) => new TableRow({ children: cells.map((c) => new TableCell({ children: [plainParagraph(c)] })) }),
    ),
  });

/**
 * The options of a question become a table of one row with a cell for each. A block that is no
 * paragraph, table or set of options still gives an empty paragraph, so the number of blocks stays
 * the same.
 */
function plainBlock(block: PrintBlock) {
  if (block.t === "options") return plainTable([block.items]);
  if (block.t === "table") return plainTable(block.rows.map(({ cells }) => cells.map(({ c }) => c)));
  return plainParagraph(block.t === "p" ? block.c : []);
}

export const papers: Row[] = [
  {
    name: "24 codes to DOCX, against the library packing their text",
    aim: 3,
    ours: () => writeDocx({ ...job, documents: codes }),
    // Each code becomes a section of its own in one document.
    baseline: () =>
      Packer.toBuffer(new Document({ sections: codes.map(({ blocks }) => ({ children: blocks.map(plainBlock) })) })),
  },
  {
    name: "24 codes to PDF, against the browser printing their pages twice",
    aim: 1.2,
    async setup() {
      dir = await mkdtemp(join(tmpdir(), "bench-papers-"));
      windows = HiddenWindows({ executable: findBrowser(), profile: join(dir, "browser") });
      shell = PrintServices({ open: windows.open, textBoxScript: () => "[]" });
      for (const paper of codes) {
        // The HTML is rendered here, before any run, so the baseline pays for printing alone while
        // ours also pays for rendering.
        await writeFile(pageFile(paper.code), renderDocumentHtml(paper, { ...job, css: assets.printCss(), pages: 0 }));
      }
    },
    async teardown() {
      // The browser keeps its profile inside the folder, so it is closed first. Files that it lets
      // go late are tried again, each time 100 ms later than before: 100 + 200 + … + 900 ms, or
      // 4.5 seconds at most.
      await windows.close();
      await rm(dir, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 });
    },
    ours: () => printDocuments({ shell, dir }, codes, { ...job, css: assets.printCss() }),
    async baseline() {
      // One print after another, 48 for 24 codes.
      for (const { code } of [...codes, ...codes]) await shell.printToPdf(pageFile(code));
    },
  },
];
