/** The read pipeline: the reader of the file's kind, recognised lines in place of what it could not read, the assembly. */
import { orientedImageSize, sniffFileKind } from "#core/documents/file-kind.ts";
import type { DocumentReading } from "#core/documents/reading.ts";
import { assembleReading } from "./assembly/assemble-reading.ts";
import type { OcrPageLines, ReadInput } from "./messages.ts";
import { readDocx } from "./office/docx/read.ts";
import { openOfficePackage } from "./office/package.ts";
import { readPptx } from "./office/pptx/read.ts";
import { readPdfPages } from "./pdf/read.ts";
import { A4, type ReadOptions, type ReadPage, type ReadPages } from "./read-page.ts";

/** A recognised line's box reaches from its ascenders to its descenders, a little more than its font size. */
const OCR_SIZE_OF_HEIGHT = 0.85;
const MIN_OCR_SIZE = 4;

function imagePage(bytes: Uint8Array): ReadPage {
  const size = orientedImageSize(bytes, sniffFileKind(bytes) === "png" ? "png" : "jpeg") ?? A4;
  return { pageNo: 1, ...size, slide: false, runs: [], blocks: [], imageRatio: 1, label: null };
}

async function readByKind({ kind, bytes, tree }: ReadInput, options: ReadOptions): Promise<ReadPages> {
  switch (kind) {
    case "pdf":
      return readPdfPages(bytes, { ...options, tree });
    case "docx":
      return readDocx(await openOfficePackage(bytes), options);
    case "pptx":
      return readPptx(await openOfficePackage(bytes), options);
    case "image":
      return { kind, pages: [imagePage(bytes)] };
  }
}

function recognisedPage({ error: _error, blank: _blank, ...page }: ReadPage, lines: OcrPageLines["lines"]): ReadPage {
  const runs = lines.map(({ text, box }) => ({
    text,
    x: box.x * page.width,
    base: (box.y + box.h) * page.height,
    w: box.w * page.width,
    size: Math.max(MIN_OCR_SIZE, OCR_SIZE_OF_HEIGHT * box.h * page.height),
    font: "ocr",
    bold: false,
  }));
  return { ...page, runs, turn: 0, typeset: false, rules: [], imageRatio: 0 };
}

function mergeOcrLines({ kind, pages }: ReadPages, ocr: readonly OcrPageLines[]): ReadPages {
  const linesOf = new Map(ocr.map(({ pageNo, lines }) => [pageNo, lines]));
  const merged = pages.map((page) => {
    const lines = linesOf.get(page.pageNo);
    return lines?.length ? recognisedPage(page, lines) : page;
  });
  // Once it has runs, a picture is laid out like any PDF page.
  return { kind: kind === "image" ? "pdf" : kind, pages: merged };
}

export async function readDocument(input: ReadInput, options: ReadOptions = {}): Promise<DocumentReading> {
  const { documentId, skip, ocr = [] } = input;
  const read = await readByKind(input, { ...options, skip });
  if (ocr.length === 0) return assembleReading(read, documentId);

  const reading = assembleReading(mergeOcrLines(read, ocr), documentId);
  const recognised = new Set(ocr.map(({ pageNo }) => pageNo));
  const blocks = reading.blocks.map((block) =>
    recognised.has(block.pageNo) ? { ...block, source: "ocr" as const, bboxQuality: "approx" as const } : block,
  );
  return { ...reading, blocks };
}
