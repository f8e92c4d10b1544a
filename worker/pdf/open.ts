/** Opens a PDF and counts its pages. Both libraries are loaded when the first PDF comes, and then kept. */
import { fileURLToPath } from "node:url";
import { CodedError } from "#core/base/coded-error.ts";
import { MAX_DOCUMENT_PAGES } from "#core/documents/vocabulary.ts";
import type { PageTree } from "../messages.ts";

const RENDERER_WORKER = "pdfjs-dist/legacy/build/pdf.worker.mjs";

async function loadRenderer() {
  // Its worker part leaves itself where the renderer looks first, so both run on this thread.
  await import(RENDERER_WORKER);
  return import("pdfjs-dist/legacy/build/pdf.mjs");
}

const rendererFolder = (name: string) =>
  `${fileURLToPath(new URL(name, import.meta.resolve("pdfjs-dist/package.json")))}/`;

export async function openPdf(bytes: Uint8Array) {
  const { getDocument, OPS, VerbosityLevel } = await loadRenderer();
  const task = getDocument({
    // The renderer takes over the memory that it is given.
    data: new Uint8Array(bytes),
    verbosity: VerbosityLevel.ERRORS,
    disableFontFace: true,
    useSystemFonts: false,
    fontExtraProperties: true,
    stopAtErrors: false,
    isEvalSupported: false,
    cMapUrl: rendererFolder("cmaps"),
    wasmUrl: rendererFolder("wasm"),
  });
  try {
    const operatorNames = new Map(Object.entries(OPS).map(([name, code]) => [code, name]));
    return { doc: await task.promise, operatorNames, close: () => task.destroy() };
  } catch (error) {
    // The refusal says more than a failure to tidy up after it would.
    await task.destroy().catch(() => {});
    const needsPassword = error instanceof Error && error.name === "PasswordException";
    throw new CodedError(needsPassword ? "DOCUMENT_ENCRYPTED" : "DOCUMENT_UNREADABLE");
  }
}
export type OpenPdf = Awaited<ReturnType<typeof openPdf>>;

/** Null when the tree cannot be walked. */
export async function readPageTree(bytes: Uint8Array): Promise<PageTree | null> {
  const { PDFDocument, PDFPageLeaf, PDFPageTree, ParseSpeeds } = await import("@cantoo/pdf-lib");
  try {
    const { catalog } = await PDFDocument.load(bytes, {
      ignoreEncryption: true,
      throwOnInvalidObject: false,
      updateMetadata: false,
      parseSpeed: ParseSpeeds.Fastest,
    });
    const root = catalog.Pages();
    if (!(root instanceof PDFPageTree)) return null;
    let broken = false;
    root.traverse((node) => {
      broken ||= !(node instanceof PDFPageTree || node instanceof PDFPageLeaf);
    });
    return { count: Math.floor(root.Count().asNumber()), broken };
  } catch {
    // The renderer's count stands alone then.
    return null;
  }
}

/** The renderer stops counting at a broken branch; the pages behind it are lost, and the teacher should see that. */
export const effectivePageCount = (rendererCount: number, tree: PageTree | null) =>
  tree?.broken ? Math.max(rendererCount, tree.count) : rendererCount;

export const tooManyPages = () => new CodedError("DOCUMENT_TOO_MANY_PAGES", { count: MAX_DOCUMENT_PAGES });

export async function inspectPdf(bytes: Uint8Array) {
  const pdf = await openPdf(bytes);
  const rendererCount = pdf.doc.numPages;
  await pdf.close();
  if (rendererCount > MAX_DOCUMENT_PAGES) throw tooManyPages();
  const tree = await readPageTree(bytes);
  return { pages: effectivePageCount(rendererCount, tree), tree };
}
