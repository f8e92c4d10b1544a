/** A desktop for tests of exports: its save dialog takes the proposed name, and its printer makes blank pages. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { vi } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import type { ShellServices } from "../host/shell-services.ts";

export async function blankPdf(pages: number) {
  const pdf = await PDFDocument.create();
  for (let page = 0; page < pages; page += 1) pdf.addPage();
  return pdf.save();
}

/** `folder` is where the files are saved, `printed` the HTML of every page that was printed. */
export function exportDesktop() {
  const folder = testFolder();
  const printed: string[] = [];
  const calls = {
    showSaveDialog: vi.fn<ShellServices["showSaveDialog"]>(async ({ defaultName }) => join(folder, defaultName)),
    showItemInFolder: vi.fn<ShellServices["showItemInFolder"]>(),
    rasterizeSvgs: vi.fn<ShellServices["rasterizeSvgs"]>(async (figures) => figures.map(() => new Uint8Array())),
    printToPdf: vi.fn<ShellServices["printToPdf"]>(async (path) => {
      printed.push(readFileSync(path, "utf8"));
      return { pdf: await blankPdf(2), pages: null };
    }),
  };
  return { folder, printed, ...calls, shell: calls as Partial<ShellServices> as ShellServices };
}
