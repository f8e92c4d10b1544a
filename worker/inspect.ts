/** What a file is and how many pages it has, asked once, when the teacher imports it. */
import { CodedError } from "#core/base/coded-error.ts";
import { imageSizeFromHeader, sniffFileKind } from "#core/documents/file-kind.ts";
import { MAX_DOCUMENT_PAGES } from "#core/documents/vocabulary.ts";
import type { InspectResult } from "./messages.ts";
import { openOfficePackage } from "./office/package.ts";
import { inspectPdf, tooManyPages } from "./pdf/open.ts";

async function inspectDocument(bytes: Uint8Array): Promise<InspectResult> {
  const sniffed = sniffFileKind(bytes);
  switch (sniffed) {
    case "pdf":
      return { kind: "pdf", ext: "pdf", ...(await inspectPdf(bytes)) };
    case "zip": {
      const { kind, units } = await openOfficePackage(bytes);
      return { kind, ext: kind, pages: units };
    }
    case "png":
    case "jpeg":
      if (!imageSizeFromHeader(bytes, sniffed)) throw new CodedError("DOCUMENT_UNREADABLE");
      return { kind: "image", ext: sniffed === "png" ? "png" : "jpg", pages: 1 };
    case "encrypted_office":
      throw new CodedError("DOCUMENT_ENCRYPTED");
    default:
      throw new CodedError("DOCUMENT_UNSUPPORTED");
  }
}

/** Refuses a file without pages, and one with too many. */
export async function inspectChecked(bytes: Uint8Array) {
  const result = await inspectDocument(bytes);
  if (result.pages < 1) throw new CodedError("DOCUMENT_UNREADABLE");
  if (result.pages > MAX_DOCUMENT_PAGES) throw tooManyPages();
  return result;
}
