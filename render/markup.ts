/** What the printed page and the view on the screen write alike, so that `document.css` fits both. */
import type { PrintClass, Watermark } from "#core/artifact/print-document.ts";

/** Stands across every page of an export that is not clean. */
export const DRAFT_MARK = "VELMORA";

export const NO_WATERMARK: Watermark = { draft: false, school: null };

/** The class attribute of an element: its base class, when it has one, then its class words. */
export const classList = (cls: PrintClass[], base?: string) =>
  [...(base ? [base] : []), ...cls.map((word) => `lx-doc-${word}`)].join(" ");

/** Two columns are the grid's own, and need no class. */
export const optionsClassList = (cols: 1 | 2 | 4 = 2) =>
  cols === 2 ? "lx-doc-options" : `lx-doc-options lx-doc-options-${cols}`;

/** As an image's source an SVG runs no script and loads nothing. */
export function svgDataUrl(svg: string) {
  const bytes = Array.from(new TextEncoder().encode(svg), (byte) => String.fromCharCode(byte));
  return `data:image/svg+xml;base64,${btoa(bytes.join(""))}`;
}
