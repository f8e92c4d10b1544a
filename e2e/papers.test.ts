/*
 * Generates a test with two codes, exports it as a PDF through the real application and reads the
 * pages back as text. The page counts that the export reports are the measure for the numbering
 * printed on the pages.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { range } from "#core/base/lists.ts";
import { matrixOf } from "#core/testing/exam.ts";
import { openApp } from "./app.ts";
import { command, generateExam } from "./exam.ts";

let app: Awaited<ReturnType<typeof openApp>>;
beforeEach(async () => {
  app = await openApp();
});
afterEach(() => app.close());

// The factory runs before `app` is set, but the path is worked out only when the dialog is asked
// for.
vi.mock("#desktop/os/dialogs.ts", async (original) => ({
  ...(await original<object>()),
  showSaveDialog: async () => join(app.userData, "de.pdf"),
}));

/** Without blanks, which a PDF does not keep reliably. */
async function pageTexts(path: string) {
  const pdf = await getDocument({ data: new Uint8Array(await readFile(path)) }).promise;
  const pages = await Promise.all(range(pdf.numPages).map(async (at) => (await pdf.getPage(at + 1)).getTextContent()));
  await pdf.destroy();
  return pages.map(({ items }) => items.map((item) => ("str" in item ? item.str.replace(/\s/g, "") : "")).join(""));
}

test("in the PDF of a draft each code counts its own pages, and every page bears the mark", {
  timeout: 180_000,
}, async () => {
  const { artifactId } = await generateExam(app.page, { matrix: matrixOf([15, 10, 0, 0]), soMaDe: 2 });
  const { version } = await command(app.page, "getExam", { artifactId });
  const request = { artifactId, versionId: version.id, format: "pdf", document: "codes" } as const;
  const outcome = await command(app.page, "exportExam", request);
  // An export that was not saved gives an empty list, which fails the next line.
  const counts = (outcome.saved && outcome.pages) || [];
  expect(counts.map((count) => count > 1)).toEqual([true, true]);

  const pages = await pageTexts(join(app.userData, "de.pdf"));
  // With counts of 2 and 3, the expected pages are 1/2 and 2/2 for code 101, then 1/3 to 3/3 for
  // code 102. The pattern takes one digit, so a code must stay below ten pages.
  expect(pages.map((text) => /Mãđề\d+·Trang\d\/\d/.exec(text)?.[0])).toEqual(
    counts.flatMap((count, code) => range(count).map((page) => `Mãđề${101 + code}·Trang${page + 1}/${count}`)),
  );
  expect(pages.join().match(/(?<=Đềgồm)\d+/g)).toEqual(counts.map((count) => `0${count}`));
  expect(pages.filter((text) => !text.includes("VELMORA"))).toEqual([]);
  // The export must leave none of its working files behind.
  expect(await readdir(join(app.userData, "cache", "print"))).toEqual([]);
});
