/** Prints documents to PDF in a hidden window. It brings the typesetter and the PDF library: load it by `import()`. */
import { availableParallelism } from "node:os";
import { PDFDocument } from "@cantoo/pdf-lib";
import type { PrintDocument } from "#core/artifact/print-document.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { mapWithConcurrency } from "#core/base/concurrency.ts";
import type { ShellServices } from "../host/shell-services.ts";
import { type DocumentPageOptions, renderDocumentHtml } from "./html.ts";
import { withPageFile } from "./page-file.ts";

type PrintJobOptions = Omit<DocumentPageOptions, "pages">;

interface Printer {
  shell: Pick<ShellServices, "printToPdf">;
  /** Where a page lies while it is printed. */
  dir: string;
}

const PRINT_PASSES = 3;

/** A print keeps one core busy and the browser a part of another; more than a few only wait for the browser. */
const PRINTS_AT_ONCE = Math.min(3, Math.ceil(availableParallelism() / 2));

/** The window would set the whole document for a screen that nobody sees, and then once more for paper. */
const PAPER_ONLY = "@media screen { body { display: none; } }";

export const pdfPageCount = async (pdf: Uint8Array) => (await PDFDocument.load(pdf)).getPageCount();

/**
 * A paper names its own number of pages, which is known only after printing. So it is printed again with the number
 * just counted, until the two agree; a layout that flips between two numbers fails rather than name a wrong one.
 */
export async function printToPdfStable({ shell, dir }: Printer, document: PrintDocument, options: PrintJobOptions) {
  let total = 0;
  for (let pass = 1; pass <= PRINT_PASSES; pass += 1) {
    const html = renderDocumentHtml(document, { ...options, css: `${options.css}\n${PAPER_ONLY}`, pages: total });
    const { pdf } = await withPageFile(dir, "", html, (path) => shell.printToPdf(path));
    const counted = await pdfPageCount(pdf);
    if (pass > 1 && counted === total) return pdf;
    total = counted;
  }
  throw new CodedError("EXPORT_FAILED");
}

/** One PDF of all pages in order, and how many each gave. */
async function mergePdfs(pdfs: Uint8Array[], title: string) {
  const merged = await PDFDocument.create({ updateMetadata: false });
  merged.setTitle(title);
  merged.setCreator("Lessora");
  merged.setLanguage("vi");
  const pages: number[] = [];
  for (const pdf of pdfs) {
    const source = await PDFDocument.load(pdf);
    for (const page of await merged.copyPages(source, source.getPageIndices())) merged.addPage(page);
    pages.push(source.getPageCount());
  }
  return { bytes: await merged.save(), pages };
}

/** Each document is printed by itself, so that it counts its own pages. After a failure no further one is begun. */
export async function printDocuments(printer: Printer, documents: PrintDocument[], options: PrintJobOptions) {
  const stop = new AbortController();
  const pdfs = await mapWithConcurrency(documents, PRINTS_AT_ONCE, async (document) => {
    stop.signal.throwIfAborted();
    try {
      return await printToPdfStable(printer, document, { ...options, title: `${options.title} · ${document.footer}` });
    } catch (error) {
      stop.abort(error);
      throw error;
    }
  });
  return mergePdfs(pdfs, options.title);
}
