/** Reading a long PDF of text, from its bytes to the reading. */
import { openPdf } from "#worker/pdf/open.ts";
import { readDocument } from "#worker/read-document.ts";
import { DOCUMENT_ID } from "#worker/testing/pages.ts";
import { pdfFile, textPage } from "#worker/testing/pdf-files.ts";
import type { RatioRow } from "./row.ts";

/**
 * An article has a heading and five clauses of three lines, 16 lines in all. Each clause refers to
 * an earlier article or the same one: article 7 names article 4.
 */
const article = (number: number) => [
  `Điều ${number}. Quyền và nghĩa vụ của người học`,
  ...[1, 2, 3, 4, 5].flatMap((clause) => [
    `${clause}. Người học được nhà trường tôn trọng, đối xử bình đẳng và được cung cấp đầy đủ thông tin về`,
    "việc học tập, rèn luyện của mình; được sử dụng thư viện, trang thiết bị, phương tiện phục vụ các",
    `hoạt động học tập, văn hóa, thể thao theo quy định tại khoản ${clause} Điều ${Math.ceil(number / 2)} của Luật này.`,
  ]),
];

/**
 * Three articles to a page, numbered without gaps: page 0 holds articles 1 to 3, and page 299
 * holds 898 to 900.
 */
export const law = (pages: number) =>
  pdfFile(
    Array.from({ length: pages }, (_, page) => textPage(...[1, 2, 3].flatMap((place) => article(3 * page + place)))),
  );

/**
 * Ten times the pages with an aim of 12 allows a fifth more than growth in step with the length.
 */
const [long, short] = [law(300), law(30)];

const read = (bytes: Uint8Array) => readDocument({ documentId: DOCUMENT_ID, kind: "pdf", bytes, tree: null });

async function extractText(bytes: Uint8Array) {
  const { doc, close } = await openPdf(bytes);
  // The library counts pages from 1. The text is dropped, as only the extraction is measured.
  for (let page = 1; page <= doc.numPages; page += 1) await (await doc.getPage(page)).getTextContent();
  await close();
}

export const reading: RatioRow[] = [
  {
    name: "read 300 pages, against the PDF library's text extraction",
    aim: 2.5,
    ours: () => read(long),
    baseline: () => extractText(long),
  },
  { name: "read 300 pages, against 30", aim: 12, ours: () => read(long), baseline: () => read(short) },
];
