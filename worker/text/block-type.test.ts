import { expect, test } from "vitest";
import { classifyBlock, isContentsLine, isContentsTitle, parseCaption } from "./block-type.ts";
import { parseClauseMarker, parseNumberingMarker } from "./markers.ts";

test.each([
  ["Chương II: Hàm số", { kind: "chuong", number: 2, label: "Chương II", rest: "Hàm số" }],
  ["PHẦN THỨ HAI", { kind: "phan", number: 2, label: "Phần thứ hai", rest: "" }],
  ["Tiểu mục 3. Tài sản", { kind: "tieu_muc", number: 3 }],
  ["Tuần 3 – 4", { kind: "tuan", number: 3, label: "Tuần 3-4" }],
  ["Phụ lục", { kind: "phu_luc", number: 1, label: "Phụ lục" }],
  ["Phụ lục C", { kind: "phu_luc", number: 3 }],
  ["C. Vận dụng", { kind: "alpha", number: 3, rest: "Vận dụng" }],
  ["IV. Tổng kết", { kind: "roman", number: 4 }],
  ["2.1.3. phạm vi", { kind: "decimal", number: 3, depth: 3, label: "2.1.3" }],
])("marker of %s", (text, marker) => expect(parseNumberingMarker(text)).toMatchObject(marker));

test.each(["Chương 1 giới thiệu", "Mục tiêu", "Phần thứ mười một", "Phụ lục kèm theo", "IIII. x", "2 học sinh"])(
  "%s has no marker",
  (text) => expect(parseNumberingMarker(text)).toBeNull(),
);

test("points are counted in the Vietnamese alphabet", () => {
  expect(["12. Khoản", "đ) Điểm", "g) Điểm"].map((text) => parseClauseMarker(text)?.number)).toEqual([12, 5, 7]);
});

test("captions and tables of contents", () => {
  expect(parseCaption("Bảng 2.1: Kết quả")).toEqual({
    word: "Bảng",
    number: "2.1",
    title: "Kết quả",
    continued: false,
  });
  expect(parseCaption("Bảng 2.1 (tiếp theo)")).toMatchObject({ title: "", continued: true });
  expect(parseCaption("Bảng 2.1 cho thấy")).toBeNull();
  expect([isContentsLine("Mở đầu\t12"), isContentsLine("Mở đầu\t12", true)]).toEqual([false, true]);
  expect(["MỤC LỤC:", "Danh mục các bảng, hình", "Mục lục sách"].map(isContentsTitle)).toEqual([true, true, false]);
});

test.each([
  ["Điều 5. Phạm vi", {}, "heading"],
  ["1. Mục tiêu", {}, "list_item"],
  ["1. Mục tiêu", { bold: true }, "heading"],
  ["QUY ĐỊNH CHUNG", { bold: true }, "heading"],
  ["QUY ĐỊNH CHUNG", { bold: true, lines: 3 }, "paragraph"],
  ["Lời nói đầu", { sizeRatio: 1.15 }, "heading"],
  ["∑ a × n", { sizeRatio: 1.5 }, "paragraph"],
  ["MAE = n", { sizeRatio: 1.5 }, "paragraph"],
  ["• Lời nói đầu", { sizeRatio: 1.15 }, "list_item"],
  ["✓ Lời nói đầu", { sizeRatio: 1.15 }, "paragraph"],
  ["Chương 1. Mở đầu .... 3", { bold: true }, "list_item"],
  ["Hình 3. Sơ đồ khối", { bold: true }, "caption"],
])("%s set %j is a %s", (text, look, type) => {
  expect(classifyBlock({ text, bold: false, sizeRatio: 1, lines: 1, ...look })).toBe(type);
});
