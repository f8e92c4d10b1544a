import { expect, test } from "vitest";
import { DEFAULT_JSON_REPAIR as DOLLAR, type JsonRepairOptions, readJsonTolerant } from "./tolerant-json.ts";

const TEX: JsonRepairOptions = { formulas: "tex", codeKeys: ["js"] };
const QUOTES: JsonRepairOptions = { ...TEX, quotes: "repair" };
const { raw } = String;

test.each([
  ["prose and a fence around it", 'Đây là "đề":\n```json\n{"a": "}"}\n```\nHết {.', DOLLAR, { a: "}" }, 0],
  ["a second object", '{"a": 1} {"a": 2}', DOLLAR, { a: 1 }, 0],
  ["no object at all", " [1] ", DOLLAR, [1], 0],
  ["cut off in a list", 'Đây: {"a": [1, 2 \n', DOLLAR, { a: [1, 2] }, 2],
  ["TeX between dollars", raw`{"a": "$\frac\sqrt$\n$\\nu$"}`, DOLLAR, { a: "$\\frac\\sqrt$\n$\\nu$" }, 2],
  ["dollars where they mean nothing", raw`{"a": "$\frac\sqrt$"}`, TEX, { a: "$\frac\\sqrt$" }, 1],
  ["TeX between its delimiters", raw`{"a": "\(x+\beta\)\n"}`, TEX, { a: "\\(x+\\beta\\)\n" }, 3],
  ["only the delimiters escaped", raw`{"a": "\\[\times\\]\t"}`, TEX, { a: "\\[\\times\\]\t" }, 1],
  ["a formula left open in another text", raw`{"a": "$", "b": "\n"}`, DOLLAR, { a: "$", b: "\n" }, 0],
  ["an escaped dollar", raw`{"a": "A\\$1\n$\\$\times$\n"}`, DOLLAR, { a: "A\\$1\n$\\$\\times$\n" }, 1],
  ["code", raw`{"js" : "/\(\w/\n", "a": "\(\nu"}`, TEX, { js: "/\\(\\w/\n", a: "\\(\\nu" }, 4],
  ["a code key as a value", raw`{"a": ["js", "\(\nu"]}`, TEX, { a: ["js", "\\(\\nu"] }, 2],
  ["a real and a false Unicode escape", raw`{"a": "\u00e9\underline"}`, DOLLAR, { a: "é\\underline" }, 1],
  ["bare quotes", '{"html": "<p class="a">x</p>" } "hết"', QUOTES, { html: '<p class="a">x</p>' }, 2],
  ["everything at once", raw`{"a": ["<p id="b">\(x\)"`, QUOTES, { a: ['<p id="b">\\(x\\)'] }, 6],
])("reads an answer with %s", (_, text, options, value, repairs) => {
  expect(readJsonTolerant(text, options)).toEqual({ value, repairs });
});

test.each([
  ["nothing", "", QUOTES],
  ["an end inside a string", '{"a": "x\\', QUOTES],
  ["an end after a comma", '{"a": [1,', QUOTES],
  ["broken nesting", '{"a": {"b": [1}', QUOTES],
  ["bare quotes, where they are not repaired", '{"html": "<p class="a">"}', TEX],
])("refuses an answer with %s", (_, text, options) => {
  expect(() => readJsonTolerant(text, options)).toThrow(SyntaxError);
});

test.each([
  ["rule after rule", { a: { b: { c: 1 } } }, { a: {}, b: {}, c: 1 }, 2],
  ["never over a key that is there", { b: { c: 1 }, c: 2 }, { b: { c: 1 }, c: 2 }, 0],
  ["never out of a list", { a: [{ b: 1 }], b: null }, { a: [{ b: 1 }], b: null }, 0],
])("moves misplaced keys %s", (_, written, value, repairs) => {
  const misplaced = [
    { key: "b", from: ["a"], to: [] },
    { key: "c", from: ["b"], to: [] },
  ];
  expect(readJsonTolerant(JSON.stringify(written), DOLLAR, misplaced)).toEqual({ value, repairs });
});
