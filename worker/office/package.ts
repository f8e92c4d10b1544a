/** A Word or PowerPoint file is a zip archive of XML parts, which name each other through relationships. */
import { CodedError } from "#core/base/coded-error.ts";
import { MAX_DOCUMENT_PAGES } from "#core/documents/vocabulary.ts";
import { childrenNamed, firstChildNamed, type MaybeNode, parseXml } from "./xml.ts";
import { openZip, type ZipArchive } from "./zip.ts";

export const DOCUMENT_PART = "word/document.xml";
export const PRESENTATION_PART = "ppt/presentation.xml";

export interface OfficePackage {
  zip: ZipArchive;
  kind: "docx" | "pptx";
  /** A Word document counts as one, a presentation as its slides. */
  units: number;
}

export async function readPackageXml(zip: ZipArchive, path: string) {
  try {
    return parseXml(new TextDecoder().decode(await zip.read(path)));
  } catch {
    throw new CodedError("DOCUMENT_UNREADABLE");
  }
}

export const readPackageXmlIfPresent = async (zip: ZipArchive, path: string) =>
  zip.has(path) ? readPackageXml(zip, path) : null;

/** By id. `type` is the last word of the relationship's type ("image", "notesSlide"), `path` a path in the package. */
export type Relationships = Map<string, { type: string; path: string }>;

/** Where the relationships of a part lie. */
export const relationshipsPath = (part: string) => part.replace(/[^/]*$/, (name) => `_rels/${name}.rels`);

function resolveTarget(part: string, target: string) {
  const segments = target.startsWith("/") ? [] : part.split("/").slice(0, -1);
  for (const segment of target.split("/")) {
    if (segment === "..") segments.pop();
    else if (segment !== "." && segment !== "") segments.push(segment);
  }
  return segments.join("/");
}

/** The relationships of `part` that stay inside the package, from the root element of its relationships part. */
export const relationshipsOf = (part: string, root: MaybeNode | null): Relationships =>
  new Map(
    childrenNamed(root ?? undefined, "Relationship")
      .filter(({ attrs }) => attrs.TargetMode !== "External")
      .map(({ attrs: { Id = "", Type = "", Target = "" } }) => [
        Id,
        { type: Type.slice(Type.lastIndexOf("/") + 1), path: resolveTarget(part, Target) },
      ]),
  );

export const readRelationships = async (zip: ZipArchive, part: string) =>
  relationshipsOf(part, await readPackageXmlIfPresent(zip, relationshipsPath(part)));

/** The paths of the slides, in the order in which they are shown. */
export async function presentationSlides(zip: ZipArchive) {
  const list = firstChildNamed(await readPackageXml(zip, PRESENTATION_PART), "p:sldIdLst");
  const relationships = await readRelationships(zip, PRESENTATION_PART);
  return childrenNamed(list, "p:sldId").flatMap(({ attrs }) => relationships.get(attrs["r:id"] ?? "")?.path ?? []);
}

export async function openOfficePackage(bytes: Uint8Array): Promise<OfficePackage> {
  const zip = await openZip(bytes).catch(() => {
    throw new CodedError("DOCUMENT_UNREADABLE");
  });
  if (!zip.has("[Content_Types].xml")) throw new CodedError("DOCUMENT_UNSUPPORTED");
  if (zip.has(DOCUMENT_PART)) {
    await readPackageXml(zip, DOCUMENT_PART);
    return { zip, kind: "docx", units: 1 };
  }
  if (!zip.has(PRESENTATION_PART)) throw new CodedError("DOCUMENT_UNSUPPORTED");
  const units = (await presentationSlides(zip)).length;
  if (units > MAX_DOCUMENT_PAGES) throw new CodedError("DOCUMENT_TOO_MANY_PAGES", { count: MAX_DOCUMENT_PAGES });
  return { zip, kind: "pptx", units };
}
