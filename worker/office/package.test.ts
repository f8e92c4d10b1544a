/*
 * Opens archives built in memory and checks what is accepted, with its kind and units, and what is
 * refused, with its error code. A refusal is caught and becomes the value under test, so one table
 * holds both outcomes. A second test follows the links of a slide to paths in the package.
 */
import { zipSync } from "fflate";
import { expect, test } from "vitest";
import { docxFile, officeFile, pptxFile } from "../testing/office-files.ts";
import { openOfficePackage, readRelationships } from "./package.ts";

// 300 slides is the last count that passes, and the error for 301 names the limit, not the count
// found. The row without content types does have a main part, so the missing list alone refuses
// it.
test.each([
  ["a Word file", docxFile(""), { kind: "docx", units: 1 }],
  ["300 slides", pptxFile(Array(300).fill("")), { kind: "pptx", units: 300 }],
  ["no slides", pptxFile([]), { kind: "pptx", units: 0 }],
  ["301 slides", pptxFile(Array(301).fill("")), { code: "DOCUMENT_TOO_MANY_PAGES", params: { count: 300 } }],
  ["a workbook", officeFile({ "xl/workbook.xml": "<a/>" }), { code: "DOCUMENT_UNSUPPORTED" }],
  ["no content types", zipSync({ "word/document.xml": new Uint8Array() }), { code: "DOCUMENT_UNSUPPORTED" }],
  ["a malformed main part", docxFile("<w:p>"), { code: "DOCUMENT_UNREADABLE" }],
  ["an archive cut short", docxFile("").subarray(0, 200), { code: "DOCUMENT_UNREADABLE" }],
])("opening %s", async (_, bytes, outcome) =>
  expect(await openOfficePackage(bytes).catch((error) => error)).toMatchObject(outcome),
);

test("relationships lead to paths inside the package", async () => {
  // From "ppt/slides/", the ".." drops "slides" and the "." changes nothing, which leaves
  // "ppt/media/image1.png". A leading slash starts from the root instead.
  const rels = `<Relationships>
    <Relationship Id="a" Type="http://x/image" Target="../media/./image1.png"/>
    <Relationship Id="b" Target="/word/media/a.png"/>
    <Relationship Id="c" Type="http://x/hyperlink" Target="https://moet.gov.vn" TargetMode="External"/>
  </Relationships>`;
  const { zip } = await openOfficePackage(pptxFile([""], { "ppt/slides/_rels/slide1.xml.rels": rels }));
  // `toEqual` allows no further key, so this also proves that the external link "c" is left out.
  expect(Object.fromEntries(await readRelationships(zip, "ppt/slides/slide1.xml"))).toEqual({
    a: { type: "image", path: "ppt/media/image1.png" },
    b: { type: "", path: "word/media/a.png" },
  });
});
