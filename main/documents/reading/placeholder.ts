/** What is stored of a document that could not be read: its pages, each waiting for text recognition to try its luck. */
import type { DocumentPage, DocumentReading } from "#core/documents/reading.ts";
import type { DocumentRecord } from "#data/documents/records.ts";
import { A4 } from "#worker/read-page.ts";

const emptyReading = (pages: Pick<DocumentPage, "pageNo" | "width" | "height" | "slide">[]): DocumentReading => ({
  pages: pages.map((page) => ({
    ...page,
    pageLabel: null,
    route: "needs_ocr",
    status: "pending",
    chars: 0,
    brokenRatio: 0,
    legacyEncoding: null,
    legacyRatio: 0,
    syllableRatio: 1,
    imageRatio: null,
  })),
  blocks: [],
  sections: [],
  nodes: [],
  edges: [],
  report: {
    pagesRead: 0,
    pagesTotal: pages.length,
    numberingGaps: [],
    orphanBlocks: [],
    tableColumnMismatches: [],
    unresolvedRefs: 0,
    stitchPending: [],
    objectsUnread: 0,
    pass: false,
  },
  status: pages.length > 0 ? "partial" : "read_not_mapped",
});

export const placeholderReading = ({ pageCount, kind }: DocumentRecord) =>
  emptyReading(Array.from({ length: pageCount }, (_, at) => ({ pageNo: at + 1, ...A4, slide: kind === "pptx" })));
