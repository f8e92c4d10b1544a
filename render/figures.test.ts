import { expect, test } from "vitest";
import { figureBlocks } from "./figures.ts";
import type { PrintFigure } from "./nodes.ts";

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

test.each<[[number, number], number]>([
  [[0, 4], 8.8],
  [[-120, 120], 6.4],
])("the numbers of a graph over %j are printed as large as their room allows, at %d pt", (x, points) => {
  const [graph] = figureBlocks({ kieu: "do_thi", ham: [{ f: "x", nhan: "" }], x, y: [-4, 4], diem: [], moTa: "" });
  const { svg, w, h } = graph as PrintFigure;
  const [width, height, letters] = /viewBox="0 0 (\d+) (\d+)".*?font-size="(\d+)"/.exec(svg)!.slice(1).map(Number);
  expect(((letters! * w) / width!) * 0.75).toBeCloseTo(points, 1);
  expect([w, h / w]).toEqual([288, expect.closeTo(height! / width!)]);
});
