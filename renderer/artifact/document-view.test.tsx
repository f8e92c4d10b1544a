// @vitest-environment jsdom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { PrintDocument } from "#core/artifact/print-document.ts";
import { range } from "#core/base/lists.ts";
import { paragraph } from "#render/nodes.ts";
import { documentView } from "./document-view.tsx";
import { textMathView } from "./math.tsx";
import { pageFitZoom } from "./PageFit.tsx";

// Each test draws into the same page. What an earlier one left there would be found by the
// `screen` queries of the next.
afterEach(cleanup);

test.each([
  [0, 150, 75],
  [0, 50, 50],
  [794, 150, 100],
  [793, 150, 95],
  [600, 150, 75],
  [100, 150, 30],
  [2000, 100, 100],
])("a page in %i px, at most %i percent, is shown at %i", (width, max, zoom) =>
  expect(pageFitZoom(width, max)).toBe(zoom),
);

test("a formula that cannot be read shows its source until it is corrected", () => {
  // `\nope` is no command, so the formula fails as a whole. Its `<b>` must come out as text, and
  // the one `br` is from the line break before it.
  const { container, rerender } = render(textMathView({ text: "Tính\n$\\frac{1}{2}\\nope<b>$" }));
  expect(screen.getByTitle("Công thức chưa đọc được").textContent).toBe("$\\frac{1}{2}\\nope<b>$");
  expect(container.querySelectorAll("br")).toHaveLength(1);
  rerender(textMathView({ text: "$\\ce{H2O}$ và $\\vec{a}$" }));
  expect(container.querySelectorAll(".katex")).toHaveLength(2);
});

test("what one formula defines does not reach the next, and none makes a link", () => {
  // `getByTitle` throws on more than one match, so this also proves that the first and third
  // formulas are read.
  const { container } = render(textMathView({ text: "$\\gdef\\x{1}\\x$ $\\x$ $\\href{https://a.invalid}{a}$" }));
  expect(screen.getByTitle("Công thức chưa đọc được").textContent).toBe("$\\x$");
  expect(container.querySelector("a")).toBeNull();
});

test("a paper carries its marks and its footer, a file no footer; pages are not counted", () => {
  // `textContent` runs the parts together in page order: school, draft mark, the two dots for
  // "pages", footer.
  const document: PrintDocument = {
    kind: "code",
    code: 101,
    footer: "Mã đề 101",
    blocks: [{ t: "p", cls: [], c: [{ t: "pages" }] }],
  };
  const { rerender } = render(documentView({ document, watermark: { draft: true, school: "THPT" } }));
  expect(screen.getByRole("document", { name: "Mã đề 101" }).textContent).toBe("THPTVELMORA..Mã đề 101");
  rerender(documentView({ document, watermark: { draft: false, school: null }, file: true }));
  expect(screen.getByRole("document").textContent).toBe("..");
});

test("a long document is drawn to its end", async () => {
  // Blocks are drawn 40 at a time, so number 130 is there only after the counts 80, 120 and 160.
  const blocks = range(130).map((at) => paragraph([], `Câu ${at + 1}`));
  const document: PrintDocument = { kind: "code", code: 101, footer: "Mã đề 101", blocks };
  render(documentView({ document, watermark: { draft: false, school: null } }));
  await screen.findByText("Câu 130");
});
