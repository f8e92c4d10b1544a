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

/** A field with the result that is shown until the word processor computes it. */
const field = (instruction: string, result: string) => (runProperties: string) =>
  [
    '<w:fldChar w:fldCharType="begin"/>',
    `<w:instrText xml:space="preserve"> ${instruction} </w:instrText>`,
    '<w:fldChar w:fldCharType="separate"/>',
    `<w:t>${result}</w:t>`,
    '<w:fldChar w:fldCharType="end"/>',
  ]
    .map((content) => `<w:r>${runProperties}${content}</w:r>`)
    .join("");

/** With two digits, as a paper's heading names its pages. */
const sectionPagesField = field(String.raw`SECTIONPAGES \# "00"`, "..");

export function Placeholders(nonce: string) {
  const docxPlaceholder = (tag: string) => `⟦${nonce}:${tag}⟧`;
  /** What replaces the run, given the run's own properties. */
  const replacements = new Map<string, (runProperties: string) => string>();
  const placeholderRun = new RegExp(
    String.raw`<w:r>(<w:rPr>(?:(?!</w:rPr>).)*</w:rPr>)?<w:t(?: [^>]*)?>(⟦${nonce}:[A-Z]\d*⟧)</w:t></w:r>`,
    "g",
  );
  let counter = 0;

  function register(tag: string, replace: (runProperties: string) => string) {
    replacements.set(docxPlaceholder(tag), replace);
    return docxPlaceholder(tag);
  }

  return {
    pageTotal: register("P", sectionPagesField),
    pageNumber: register("N", field("PAGE", "1")),
    /** The total of a footer, without a leading zero. */
    footerTotal: register("T", field("SECTIONPAGES", "..")),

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
