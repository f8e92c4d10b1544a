/** Small Word and PowerPoint files, written from the XML that a test is about. */
import { strToU8, zipSync } from "fflate";

type Parts = Record<string, string | Uint8Array>;

export const officeFile = (parts: Parts) =>
  zipSync(
    Object.fromEntries(
      Object.entries({ "[Content_Types].xml": "<Types/>", ...parts }).map(([path, content]) => [
        path,
        typeof content === "string" ? strToU8(content) : content,
      ]),
    ),
  );

/** A relationships part, from ids to their type and target. */
export const relationshipsXml = (entries: Record<string, [type: string, target: string]>) =>
  `<Relationships>${Object.entries(entries)
    .map(([id, [type, target]]) => `<Relationship Id="${id}" Type="http://schemas/${type}" Target="${target}"/>`)
    .join("")}</Relationships>`;

export const docxFile = (body: string, parts: Parts = {}) =>
  officeFile({ "word/document.xml": `<w:document><w:body>${body}</w:body></w:document>`, ...parts });

/** Slides of 1000 by 1000, each given by its shapes. */
export function pptxFile(slides: string[], parts: Parts = {}) {
  const ids = slides.map((_, at) => `<p:sldId r:id="s${at}"/>`).join("");
  return officeFile({
    "ppt/presentation.xml": `<p:presentation><p:sldIdLst>${ids}</p:sldIdLst><p:sldSz cx="1000" cy="1000"/></p:presentation>`,
    "ppt/_rels/presentation.xml.rels": relationshipsXml(
      Object.fromEntries(slides.map((_, at) => [`s${at}`, ["slide", `slides/slide${at + 1}.xml`]])),
    ),
    ...Object.fromEntries(
      slides.map((shapes, at) => [`ppt/slides/slide${at + 1}.xml`, `<p:sld><p:spTree>${shapes}</p:spTree></p:sld>`]),
    ),
    ...parts,
  });
}
