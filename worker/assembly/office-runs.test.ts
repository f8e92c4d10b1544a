/*
 * Checks that text typed in the old Vietnamese fonts of Word files and slides comes out as
 * Unicode, with its symbols, formulas and powers in place. The helpers write runs as XML, each
 * with its font or its raised or lowered position, and the cases join them into paragraphs. Each
 * file goes through readDocument as a whole, so the splitting into runs, the judging of fonts and
 * the putting back are tested together, not one by one.
 */
import { expect, test } from "vitest";
import { readDocument } from "../read-document.ts";
import { docxFile, pptxFile } from "../testing/office-files.ts";

const font = (name: string) => `<w:rFonts w:ascii="${name}" w:hAnsi="${name}"/>`;
/**
 * A tilde stands for a soft hyphen, which Word stores as an element of its own between two pieces
 * of text. The text is put into the XML as it is, so a case cannot hold "&" or "<".
 */
const r = (text: string, properties = "") =>
  `<w:r><w:rPr>${properties}</w:rPr><w:t>${text.replaceAll("~", "</w:t><w:softHyphen/><w:t>")}</w:t></w:r>`;
const old = (text: string, properties = "") => r(text, font(".VnTime") + properties);
const vni = (text: string) => r(text, font("VNI-Times"));
const times = (text: string) => r(text, font("Times New Roman"));
const RAISED = '<w:vertAlign w:val="superscript"/>';
const up = (text: string) => r(text, RAISED);
const down = (text: string) => r(text, '<w:vertAlign w:val="subscript"/>');
const EQUATION = "<m:oMath><m:r><m:t>x²</m:t></m:r></m:oMath>";
const OBJECT = '<w:r><w:object><o:OLEObject ProgID="Equation.3"/></w:object></w:r>';

/**
 * Prefers the first cell, so that one expected text serves for a plain paragraph and for the same
 * paragraph inside a table.
 */
async function firstText(kind: "docx" | "pptx", bytes: Uint8Array) {
  const { text, cells } = (await readDocument({ documentId: "d", kind, bytes, skip: [] })).blocks[0]!;
  return cells?.[0]?.text ?? text;
}

// The first two rows read one soft hyphen in two ways: in .VnTime it is the letter "ư", in Times
// New Roman it is dropped. Later rows split a word, or even a letter, between fonts. The last ones
// show that a power without a raised character of its own is written with "^", with brackets where
// a letter follows, and that "H2O" keeps its plain digit while "log₂" does not.
test.each([
  ["Trường trung học của người Việt", old("Tr~êng trung häc cña ng~êi ViÖt")],
  ["Silbentrennung và người", times("Silben~trennung và ng~ười")],
  ["Cho hàm số α tìm ở đó", old("Cho hµm sè α t×m ë ®ã")],
  ["Cho hàm số α×β có ¬π", old("Cho hµm sè ") + r("a´b", font("Symbol")) + old(" cã ") + r("Øp", font("Symbol"))],
  ["Cho hàm số [Công thức]-a có [Công thức]", old("Cho hµm sè ") + OBJECT + old("-a cã ") + OBJECT],
  ["Tìm giá trị $x²$ để", vni("Tìm giaù trò ") + EQUATION + vni(" ñeå")],
  ["Câu 1. Tính điện dung 2 × 5 µF", times("Câu 1. ") + old("TÝnh ®iÖn dung ") + times("2 × 5 µF")],
  ["Đề số 1: được chọn", times("Đề số 1: ") + old("®") + times("ư") + old("îc chän")],
  ["BÀI TẬP về nhà", r("bµi tËp", font(".VnTimeH")) + old(" vÒ nhµ")],
  ["ĐỀ THI HỌC KÌ", r("®Ò thi ", font(".VnArial NarrowH")) + r("häc k×", font(".VnTimeH;Courier New"))],
  ["Trường học của người", old("Tr") + times("~") + old("êng häc cña ng~") + times("ư") + old("êi")],
  ["Trường học của người", old("Trưêng häc cña ngưêi")],
  ["Tìm giá trị của hàm", vni("Tìm gia") + r("ù trò cu", font("VNI-Helve")) + vni("ûa h") + times("a") + vni("øm")],
  ["10⁻³ m; t°", r("10") + up("– 3") + r(" m; t") + up("o")],
  ["Vận tốc 3.10¹ m/s", old("VËn tèc 3.10") + old("1", RAISED) + old(" m/s")],
  ["2³ = 8; 10⁻¹⁹; Fe³⁺", r("2") + up("3") + r(" = 8; 10") + up("-") + up("19") + r("; Fe") + up("3+")],
  ["2^x + e^(x)y; 30°C; 1st", r("2") + up("x") + r(" + e") + up("x") + r("y; 30") + up("o") + r("C; 1") + up("st")],
  ["H2O; log₂8; 101₂", r("H") + down("2") + r("O; log") + down("2") + r("8; 101") + down("2")],
  ["5²", r("5") + r("2", '<w:position w:val="6"/><w:sz w:val="16"/>')],
])("Word: %s", async (text, runs) => {
  const paragraph = `<w:p>${runs}</w:p>`;
  expect(await firstText("docx", docxFile(paragraph))).toBe(text);
  // The texts of cells are put back separately from those of blocks, so each case is also run
  // inside a table.
  expect(await firstText("docx", docxFile(`<w:tbl><w:tr><w:tc>${paragraph}</w:tc></w:tr></w:tbl>`))).toBe(text);
});

// The run itself names no font; .VnTime reaches it only through the default paragraph style, and
// without that inheritance "Nã cã lµ" would have no named font to go by.
test("an old file names its font once, in the style of plain paragraphs", async () => {
  const styles = `<w:styles><w:style w:type="paragraph" w:default="1" w:styleId="N"><w:rPr>${font(".VnTime")}</w:rPr></w:style></w:styles>`;
  const file = docxFile(`<w:p>${r("Nã cã lµ")}${OBJECT}</w:p>`, { "word/styles.xml": styles });
  expect(await firstText("docx", file)).toBe("Nó có là[Công thức]");
});

/**
 * Long enough, and with enough old letters, to prove an encoding for the short texts that stand
 * beside it.
 */
const OLD_TEXT = "Mét vËt dao ®éng ®iÒu hoµ víi biªn ®é lín vµ tÇn sè nhá";

// Each row gives the expected text, the reason, the earlier text that serves as evidence, and the
// short paragraph under test. Some evidence closes its paragraph and opens a second one, which is
// why the test reads the last block and not the one at index 1.
test.each([
  ["C. có", "no font is named", r(OLD_TEXT) + OBJECT, r("C. cã")],
  ["C. có", "the name is a wrong one", times(OLD_TEXT), times("C. cã")],
  ["C. có", "the font holds some Unicode too", `${old(OLD_TEXT)}</w:p><w:p>${old("Người soạn")}`, old("C. cã")],
  ["C. có", "a font of Unicode has some old text", `${times(OLD_TEXT)}</w:p><w:p>${times("Đề số 1")}`, times("C. có")],
  ["Ví dụ nên có", "Unicode was typed in the old font", old(OLD_TEXT), old("Ví d") + times("ụ") + old(" nên có")],
])("a short paragraph of an old file reads %s where %s", async (text, _, before, runs) => {
  const bytes = docxFile(`<w:p>${before}</w:p><w:p>${runs}</w:p>`);
  expect((await readDocument({ documentId: "d", kind: "docx", bytes, skip: [] })).blocks.at(-1)!.text).toBe(text);
});

test("a slide of two words is converted as the other slides are", async () => {
  const slide = (text: string) => `<p:sp><p:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`;
  // The slide that is read has only "VÝ dô"; the evidence for its encoding is on the second slide.
  expect(await firstText("pptx", pptxFile(["VÝ dô", OLD_TEXT].map(slide)))).toBe("Ví dụ");
});

test("a slide keeps its ư, its symbols and its powers", async () => {
  const run = (text: string, attributes = "") =>
    `<a:r><a:rPr ${attributes}><a:latin typeface=".VnTime"/><a:sym typeface="Symbol"/></a:rPr><a:t>${text}</a:t></a:r>`;
  // The escapes keep characters visible that an editor would hide: the soft hyphen is the "ư" of
  // "Bước", and the two private characters are the λ and × of the Symbol font. The raised 8 must
  // join the 10 before it as "10⁸".
  const runs = run("B\u00adíc sãng \uf06c = 3\uf0b410") + run("8", 'baseline="30000"');
  const file = pptxFile([`<p:sp><p:txBody><a:p>${runs}</a:p></p:txBody></p:sp>`]);
  expect(await firstText("pptx", file)).toBe("Bước sóng λ = 3×10⁸");
});
