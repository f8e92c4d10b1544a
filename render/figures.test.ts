import { expect, test } from "vitest";
import { figureBlocks } from "./figures.ts";

test("a short row of a table figure fills the width", () =>
  expect(figureBlocks({ kieu: "bang", dong: [["x", "0", "1"], ["y"]], moTa: "" })).toMatchObject([
    {
      widths: [33, 33, 34],
      head: 1,
      rows: [{ cells: [{ span: 1 }, { span: 1 }, { span: 1 }] }, { cells: [{ span: 3 }] }],
    },
  ]));

test("a graph is printed smaller, and a drawing that cannot be drawn is left out", () => {
  const [graph] = figureBlocks({
    kieu: "do_thi",
    ham: [{ f: "x^2", nhan: "" }],
    x: [-2, 2],
    y: [0, 4],
    diem: [],
    moTa: "",
  });
  expect(graph).toMatchObject({ t: "figure", alt: "Hình" });
  expect(figureBlocks({ kieu: "svg", svg: "không phải hình", moTa: "" })).toEqual([]);
});
