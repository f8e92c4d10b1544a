/**
 * The DOCX library cannot write Office Math, watermark shapes or fields with a result. Each is written as a run that
 * holds only a placeholder, and that run is replaced in the finished XML.
 */
import { fnv1a32OfUnits } from "#core/artifact/fingerprint.ts";

/** A name that the input's own texts do not contain, and the same for the same input. */
export function placeholderNonce(input: unknown) {
  const json = JSON.stringify(input);
  const units = new Uint16Array(json.length).map((_, at) => json.charCodeAt(at));
  let nonce = `x${fnv1a32OfUnits(units).toString(36)}`;
  while (json.includes(`⟦${nonce}`)) nonce += "x";
  return nonce;
}

/** The XML that takes a run's place, given that run's properties. */
type Replacement = (runProperties: string) => string;

const runOf =
  (content: string): Replacement =>
  (runProperties) =>
    `<w:r>${runProperties}${content}</w:r>`;

/** A field with the result that is shown until the word processor computes it. */
const field =
  (instruction: string, result: Replacement): Replacement =>
  (runProperties) =>
    [
      runOf('<w:fldChar w:fldCharType="begin"/>'),
      runOf(`<w:instrText xml:space="preserve"> ${instruction} </w:instrText>`),
      runOf('<w:fldChar w:fldCharType="separate"/>'),
      result,
      runOf('<w:fldChar w:fldCharType="end"/>'),
    ]
      .map((piece) => piece(runProperties))
      .join("");

const endBookmark = (section: number) => `SectionEnd${section}`;

/**
 * How many pages a section has. LibreOffice does not know this field and keeps its stored result; so that result is a
 * field that it does know, the number of the page on which the section ends.
 */
const sectionPagesField = (section: number, format = "") =>
  field(`SECTIONPAGES${format}`, field(`PAGEREF ${endBookmark(section)}`, runOf("<w:t>..</w:t>")));

/** Sets the bookmarks that the totals refer to, each at the end of the last paragraph of its section. */
export const markSectionEnds = (documentXml: string) =>
  documentXml
    .split(/(?=<w:sectPr[ >])/)
    .map((xml, section) => {
      const end = xml.lastIndexOf("</w:p>");
      if (end < 0) return xml;
      const bookmark = `<w:bookmarkStart w:id="${section}" w:name="${endBookmark(section)}"/><w:bookmarkEnd w:id="${section}"/>`;
      return xml.slice(0, end) + bookmark + xml.slice(end);
    })
    .join("");

export function Placeholders(nonce: string) {
  const docxPlaceholder = (tag: string) => `⟦${nonce}:${tag}⟧`;
  const replacements = new Map<string, Replacement>();
  const placeholderRun = new RegExp(
    String.raw`<w:r>(<w:rPr>(?:(?!</w:rPr>).)*</w:rPr>)?<w:t(?: [^>]*)?>(⟦${nonce}:[A-Z]\d*⟧)</w:t></w:r>`,
    "g",
  );
  let counter = 0;

  function register(tag: string, replace: Replacement) {
    replacements.set(docxPlaceholder(tag), replace);
    return docxPlaceholder(tag);
  }

  return {
    pageNumber: register("N", field("PAGE", runOf("<w:t>1</w:t>"))),
    /** With two digits, as a paper's heading names its pages. */
    pageTotal: (section: number) => register(`P${section}`, sectionPagesField(section, String.raw` \# "00"`)),
    footerTotal: (section: number) => register(`T${section}`, sectionPagesField(section)),

    /** A placeholder for a formula ("M") or a watermark ("W"), which is told its number. */
    add(kind: "M" | "W", xmlOf: (number: number) => string) {
      counter += 1;
      const xml = xmlOf(counter);
      return register(`${kind}${counter}`, () => xml);
    },

    splicePlaceholders: (xml: string) =>
      xml.replace(placeholderRun, (run, properties = "", text) => replacements.get(text)?.(properties) ?? run),

    isLeftIn: (xml: string) => xml.includes(`⟦${nonce}:`),
  };
}
export type Placeholders = ReturnType<typeof Placeholders>;
