/** The read pipeline: the reader of the file's kind, then the assembly, which takes in what was recognised. */
import { orientedImageSize, sniffFileKind } from "#core/documents/file-kind.ts";
import type { DocumentReading } from "#core/documents/reading.ts";
import { assembleReading } from "./assembly/assemble-reading.ts";
import type { ReadInput } from "./messages.ts";
import { readDocx } from "./office/docx/read.ts";
import { openOfficePackage } from "./office/package.ts";
import { readPptx } from "./office/pptx/read.ts";
import { readPdfPages } from "./pdf/read.ts";
import { A4, type ReadOptions, type ReadPage, type ReadPages } from "./read-page.ts";

function imagePage(bytes: Uint8Array): ReadPage {
  const size = orientedImageSize(bytes, sniffFileKind(bytes) === "png" ? "png" : "jpeg") ?? A4;
  return { pageNo: 1, ...size, slide: false, runs: [], blocks: [], imageRatio: 1, label: null };
}

async function readByKind({ kind, bytes, tree, ocr = [] }: ReadInput, options: ReadOptions): Promise<ReadPages> {
  switch (kind) {
    case "pdf": {
      const wordless = ocr.filter(({ lines }) => lines.length === 0).map(({ pageNo }) => pageNo);
      return readPdfPages(bytes, { ...options, tree, wordless });
    }
    case "docx":
      return readDocx(await openOfficePackage(bytes), options);
    case "pptx":
      return readPptx(await openOfficePackage(bytes), options);
    case "image":
      return { kind, pages: [imagePage(bytes)] };
  }
}

export async function readDocument(input: ReadInput, options: ReadOptions = {}): Promise<DocumentReading> {
  const { documentId, skip, ocr } = input;
  return assembleReading(await readByKind(input, { ...options, skip }), documentId, ocr);
}
