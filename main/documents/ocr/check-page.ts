/** A page that any working machine can draw and recognise: one black bar. When it fails, no document is to blame. */
import type { PageSource } from "../engine/page-window-client.ts";

const BAR = "0 g 8 12 56 12 re f";
const OBJECTS = [
  "<< /Type /Catalog /Pages 2 0 R >>",
  "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
  "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 72 36] /Resources << >> /Contents 4 0 R >>",
  `<< /Length ${BAR.length} >>\nstream\n${BAR}\nendstream`,
];

function checkPagePdf() {
  let body = "%PDF-1.4\n";
  let table = `xref\n0 ${OBJECTS.length + 1}\n0000000000 65535 f \n`;
  OBJECTS.forEach((object, at) => {
    table += `${String(body.length).padStart(10, "0")} 00000 n \n`;
    body += `${at + 1} 0 obj\n${object}\nendobj\n`;
  });
  const trailer = `trailer\n<< /Size ${OBJECTS.length + 1} /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`;
  return Buffer.from(body + table + trailer);
}

export const CHECK_PAGE: PageSource = { key: "lessora-check-page", kind: "pdf", bytes: checkPagePdf };
