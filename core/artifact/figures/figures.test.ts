import { expect, test } from "vitest";
import type { GraphFigure } from "../figure.ts";
import { normalizeFigure } from "./normalize.ts";
import { describeFigure, renderFigure } from "./render.ts";
import { sanitizeSvg } from "./sanitize-svg.ts";

const graph = (change: Partial<GraphFigure> = {}): GraphFigure => ({
  kieu: "do_thi",
  ham: [{ f: "x^2-4x+3", nhan: "" }],
  x: [-2, 4],
  y: [-2, 6],
  diem: [{ x: 2, y: -1.5, nhan: "I" }],
  moTa: "",
  ...change,
});
const drawing = (svg: string) => ({ kieu: "svg" as const, svg, moTa: "" });
const labelsOf = (svg: string) => [...svg.matchAll(/>([^<]+)<\/text>/g)].map(([, label]) => label).join(" ");

test("a plot is as tall as its scale asks, within bounds, and marks the points inside it", () => {
  const diem = [2, 0, 9].map((x) => ({ x, y: 1, nhan: `<${x}` }));
  const { svg, h } = renderFigure(graph({ diem }))!;
  expect(h).toBe(520);
  expect(labelsOf(svg)).toBe("x y -2 -1 1 2 3 4 -2 -1 1 2 3 4 5 6 O &lt;2 &lt;0");
  expect(svg).toContain('<circle cx="310.7" cy="318"');
  expect(svg.match(/stroke-dasharray/g)).toHaveLength(2);
  expect(labelsOf(renderFigure(graph({ x: [1, 2], y: [-300, 0], trucX: "t (s)" }))!.svg)).toBe(
    "t (s) y 1 1,5 2 -300 -250 -200 -150 -100 -50 0 I",
  );
  expect(describeFigure(graph())).toBe("đồ thị y = x^2-4x+3 trên [-2; 4] × [-2; 6], điểm I(2; -1,5)");
});

test("a label steps aside where a line would run through it", () => {
  const wave = graph({
    ham: [{ f: "3*sin(pi*x)", nhan: "" }],
    x: [-2, 2],
    y: [-4, 4],
    diem: [{ x: 1.5, y: -3, nhan: "M" }],
  });
  const { svg } = renderFigure(wave)!;
  const placeOf = (label: string) =>
    new RegExp(`<text x="(\\S+)" y="(\\S+)"[^>]*>${label}<`).exec(svg)!.slice(1).map(Number);
  // The curve falls through the mark 1 at x = 346, and rises again from M at (399; 434).
  expect(placeOf("1")).toEqual([343, 276]);
  expect(placeOf("M")).toEqual([406, 451]);
});

test("on a crowded graph the upright axis keeps its numbers on one side, and none is hidden by the curve", () => {
  const wave = graph({ ham: [{ f: "4*cos(pi*x/100)", nhan: "" }], x: [0, 450], y: [-5, 5], diem: [] });
  const { svg } = renderFigure(wave, { largeText: true })!;
  const sideOf = (label: string) => new RegExp(`<text x="(\\S+)"[^>]*>${label}<`).exec(svg)![1];
  expect(sideOf("-1")).toBe(sideOf("-2"));
  // The number itself has no stroke: a reader of SVG 1.1 would paint that over it.
  expect(sanitizeSvg(svg)).toMatch(/<polyline.*stroke="#ffffff"[^>]*>150<\/text><text(?![^>]*stroke)[^>]*>150</);
});

test("a curve's name keeps clear of the labels of the points at its end", () => {
  const diem = [10, 11].map((x) => ({ x, y: 16, nhan: "A" }));
  const { svg } = renderFigure(graph({ ham: [{ f: "16", nhan: "Quang hợp" }], x: [0, 12], y: [0, 20], diem }))!;
  const xOf = (label: string) => Number(new RegExp(` x="([\\d.]+)"[^>]*>${label}<`).exec(svg)![1]);
  expect(svg).toMatch(/text-anchor="end"[^>]*>Quang hợp</);
  expect(xOf("Quang hợp")).toBeLessThan(xOf("A"));
});

test("curves that end together are each named at a free place", () => {
  const ham = ["sin", "cos"].map((name) => ({ f: `${name}(x)`, nhan: `y = ${name} x` }));
  const { svg } = renderFigure(graph({ ham, x: [-7, 7], y: [-1.5, 1.5], diem: [] }), { largeText: true })!;
  expect(svg.match(/<text[^>]*>y = /g)!.map((tag) => tag.includes("stroke"))).toEqual([false, false]);
});

test.each([
  ["<script><rect/></script><LINE onclick='x()' style='a' href=b x1=1/>", '<line x1="1"/>'],
  ['<rect fill="url( #g )" stroke="URL(http://a/#g)" stroke="red" id="a b"/>', '<rect fill="url(#g)"/>'],
  [`<rect fill="\\75rl(a)" x="&#1;" font-family='a" onload="b'/>`, `<rect font-family="a' onload='b"/>`],
  ["<svg:g>lost<b><text>a&nbsp;&lt; < <i>b</i><!-- <rect/> --></g>", "<g><text>a&amp;nbsp;&lt; &lt; b</text></g>"],
  ["<svg><lineargradient/></svg><rect/></circle></svg><line/>", "<linearGradient/><rect/>"],
  ["<text><![CDATA[<script>]]><scr<!-- -->ipt>x</script>y</text>", "<text>y</text>"],
])("a drawing keeps only what is safe: %s", (inside, kept) => {
  const clean = sanitizeSvg(`<?xml?><rect/><svg width="9" viewbox="0 0 9 9" onload="x()">${inside}`)!;
  expect(clean).toBe(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">${kept}</svg>`);
  expect(sanitizeSvg(clean)).toBe(clean);
});

test.each([
  ["0 0 2000 1000", 480, 240],
  ["0,0,10,1000", 40, 900],
])("a drawing of %s is shown at %i × %i", (viewBox, w, h) => {
  expect(renderFigure(drawing(`<svg viewBox="${viewBox}"><rect/></svg>`))).toMatchObject({ w, h });
});

test.each([
  "hình tam giác",
  graph({ ham: [{ f: "1,5x", nhan: "" }] }),
  graph({ x: [2, 2] }),
  graph({ trucX: "\u0001" }),
  drawing('<svg viewBox="0 0 9"><rect/></svg>'),
  drawing('<svg viewBox="0 0 9 0"><rect/></svg>'),
  drawing('<svg viewBox="0 0 9 9"><g><path/></g></svg>'),
  drawing(`<svg viewBox="0 0 9 9"><text>${"&".repeat(3000)}</text></svg>`),
])("figure %# is refused", (raw) => expect(normalizeFigure(raw)).toBeNull());

test("a table is cut and padded", () => {
  const dong = [["a\tb"], ...Array(14).fill(Array(10).fill("x".repeat(300)))];
  const table = normalizeFigure({ kieu: "bang", dong, moTa: "a—b" });
  expect(table).toEqual({
    kieu: "bang",
    dong: [["a\tb", ...Array(7).fill("")], ...Array(11).fill(Array(8).fill("x".repeat(200)))],
    moTa: "a, b",
  });
  expect(normalizeFigure(graph({ trucX: " " }))).toEqual(graph());
});

const WAVE = { kieu: "do_thi", x: [0, 4], y: [-4, 4] };
const f = "3*sin(pi*x)";
const LINE = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 90"><line x2="9"/></svg>';

test.each([
  [
    { ...WAVE, ham: [{ f }] },
    { ...WAVE, ham: [{ f, nhan: "" }], diem: [] },
  ],
  [
    { ...WAVE, ham: [{ f, nhan: null }], diem: null, trucX: null, trucY: "x (cm)", moTa: null },
    { ...WAVE, ham: [{ f, nhan: "" }], diem: [], trucY: "x (cm)" },
  ],
  [
    { ...WAVE, ham: [{ f, nhan: 1 }], diem: [{ x: 1, y: 0 }] },
    { ...WAVE, ham: [{ f, nhan: "1" }], diem: [{ x: 1, y: 0, nhan: "" }] },
  ],
  [
    { kieu: "bang", dong: [[null, 0, -40]] },
    { kieu: "bang", dong: [["", "0", "-40"]] },
  ],
  [
    { kieu: "svg", svg: LINE },
    { kieu: "svg", svg: LINE },
  ],
])("figure %# gets what it left out as empty", (raw, stored) => {
  expect(normalizeFigure(raw)).toEqual({ ...stored, moTa: "" });
});
