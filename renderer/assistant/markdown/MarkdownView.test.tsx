// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { DOCUMENT_ID } from "../../testing/fake-chat.ts";
import { GrowingLexer, lexAnswerMarkdown } from "./lexer.ts";
import { AnswerTextView } from "./MarkdownView.tsx";

afterEach(cleanup);

const BLOCK_ID = `${DOCUMENT_ID}:p12:b3`;

function draw(text: string, onCite?: (blockId: string) => void) {
  const { container } = render(<AnswerTextView text={text} onCite={onCite} />);
  const all = (selector: string) => [...container.querySelectorAll(selector)].map(({ textContent }) => textContent);
  return { container, all };
}

test.each([
  ["a bar in a table's cell", "| a | b |\n|---|---|\n| $|x|$ | 2 |", "td annotation", ["|x|"]],
  ["stars and underscores", "$a*b_1$ và $c*d_2$", "annotation", ["a*b_1", "c*d_2"]],
  ["lines of its own", "Ta có\n$$\nx\n- y\n$$\nVậy", ".lx-md-math annotation", ["x\n- y"]],
  ["words after it", "$$x$$ là nghiệm", "p .katex-display annotation", ["x"]],
  ["a fence", "``` LaTeX\nx^2\n```", ".lx-md-math annotation", ["x^2"]],
  ["each kind of delimiter", String.raw`Cho \(x\), $y$, \( hở và $z$`, "annotation", ["x", "y", "z"]],
  ["prices", String.raw`Giá US$5 hoặc 7$ và \$x\$`, "annotation", []],
])("a formula with %s", (_, text, selector, formulas) => expect(draw(text).all(selector)).toEqual(formulas));

test("nothing in an answer becomes HTML, a link or a picture", () => {
  const text =
    '<img src=x onerror="a()">\n\nXem <b>đây</b>, [trang](javascript:a()), https://a.vn ![hình](http://a.vn/h)';
  const { container, all } = draw(`${text} & a < b\n\n<script>a()</script>`);
  expect(container.querySelector("img, b, a, script, [href], [src]")).toBeNull();
  expect(all("p").map((line) => line.trim())).toEqual([
    '<img src=x onerror="a()">',
    "Xem <b>đây</b>, trang, https://a.vn hình & a < b",
    "<script>a()</script>",
  ]);
});

test("deep headings, numbered lists and tasks keep their meaning", () => {
  const { container, all } = draw("##### Mục\n\n3. Ba\n   - [x] Xong\n   - [ ] Chưa");
  expect(screen.getByRole("heading", { level: 5 }).className).toBe("lx-md-h lx-md-h3");
  expect(container.querySelector("ol")?.start).toBe(3);
  expect(all("ol ul > .lx-md-task")).toEqual(["☑ Xong", "☐ Chưa"]);
});

test("a citation is a chip that opens its block, or is not seen at all", () => {
  const onCite = vi.fn();
  expect(draw(`Điều 8 [b:${BLOCK_ID}].`, onCite).all("p")).toEqual(["Điều 8Nguồn."]);
  fireEvent.click(screen.getByRole("button", { name: "Mở đoạn nguồn ở trang 12" }));
  expect(onCite).toHaveBeenCalledExactlyOnceWith(BLOCK_ID);
  expect(draw(`Điều 8 [b:${BLOCK_ID}]. Điều 9 [b:0000`).all("p")).toEqual(["Điều 8. Điều 9"]);
});

test("a growing text reads as the whole would at every length, and keeps the blocks that have ended", () => {
  const text = [
    "# Đề\nMở **đầu** $x$",
    "1. Một\n\n2. Hai\n\n   tiếp",
    "Tên\n---",
    "| a |\n|---|\n| $|x|$ |",
    "```\nmã\n\nnữa\n\nhết\n```",
    "$$\ny\n$$",
    "> trích\nlười",
    "Kết",
  ].join("\n\n");
  const lex = GrowingLexer();
  for (let length = 1; length <= text.length; length += 1)
    expect(lex(text.slice(0, length))).toEqual([...lexAnswerMarkdown(text.slice(0, length))]);
  expect(lex(`${text}.`)[0]).toBe(lex(text)[0]);
  expect(lex("Khác")).toMatchObject([{ text: "Khác" }]);
});

test("the tag for a line break breaks the line of a cell", () => {
  const { container, all } = draw("| a |\n|---|\n| Một<br>Hai<BR />`<br>` |");
  expect([all("td"), container.querySelectorAll("td br").length]).toEqual([["MộtHai<br>"], 2]);
});

test("the tag on a line of its own leaves the lines after it as they are", () => {
  const { container, all } = draw("Một\n\n<br>\n**Hai** $x$");
  expect([all("strong"), all("annotation"), container.textContent.includes("<br>")]).toEqual([["Hai"], ["x"], false]);
});

test("of a model that repeats a formula only so many are typeset", () => {
  const read = JSON.stringify(lexAnswerMarkdown("$$a$$\n\n$a$\n\n".repeat(1000)));
  expect(read.match(/"type":"math"/g)).toHaveLength(1500);
});

test("a very long paragraph keeps its words and marks, but none that is closed only pages later", () => {
  const { all } = draw(`*Mở ${"Một **hai ba** $x + y$ a_b_c 😀 ".repeat(300)}đóng*`);
  expect([all("strong"), all("annotation"), all("em")]).toEqual([
    Array(300).fill("hai ba"),
    Array(300).fill("x + y"),
    [],
  ]);
  expect(draw("*a 😀 ".repeat(2000).concat("hết")).all("p")).toEqual(["*a 😀 ".repeat(2000).concat("hết")]);
});

test.each([
  ["> ", "blockquote"],
  ["- ", "ul"],
])("a model that repeats %j nests only so deep", (mark, element) => {
  expect(draw(`${mark.repeat(500)}hết`).all(element)).toHaveLength(16);
});
