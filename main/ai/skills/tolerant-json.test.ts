import { expect, test } from "vitest";
import { type JsonRepairOptions, readJsonTolerant } from "./tolerant-json.ts";

const PLAIN: JsonRepairOptions = {};
const QUOTES: JsonRepairOptions = { quotes: "repair" };
const { raw } = String;

test.each([
  ["prose and a fence around it", 'Đây là "đề":\n```json\n{"a": "}"}\n```\nHết {.', PLAIN, { a: "}" }, 0],
  ["a second object", '{"a": 1} {"a": 2}', PLAIN, { a: 1 }, 0],
  ["no object at all", " [1] ", PLAIN, [1], 0],
  ["cut off in a list", 'Đây: {"a": [1, 2 \n', PLAIN, { a: [1, 2] }, 2],
  ["TeX between dollars", raw`{"a": "$\frac\sqrt$\n$\\nu$"}`, PLAIN, { a: "$\\frac\\sqrt$\n$\\nu$" }, 1],
  ["TeX between two dollars each", raw`{"a": "$$\frac{1}{2} \nu$$"}`, PLAIN, { a: "$$\\frac{1}{2} \\nu$$" }, 0],
  ["TeX between its delimiters", raw`{"a": "\(x+\beta\)\n"}`, PLAIN, { a: "\\(x+\\beta\\)\n" }, 2],
  ["only the delimiters escaped", raw`{"a": "\\[\times\\]\t"}`, PLAIN, { a: "\\[\\times\\]\t" }, 0],
  ["a formula left open in another text", raw`{"a": "$", "b": "\n"}`, PLAIN, { a: "$", b: "\n" }, 0],
  ["an escaped dollar", raw`{"a": "A\\$1\n$\\$\times$\n"}`, PLAIN, { a: "A\\$1\n$\\$\\times$\n" }, 0],
  ["code", raw`{"js" : "/\b\(\w/\n", "a": "\(\nu\)"}`, PLAIN, { js: "/\\b\\(\\w/\n", a: "\\(\\nu\\)" }, 4],
  ["a code key as a value", raw`{"a": ["js", "\(\nu\)"]}`, PLAIN, { a: ["js", "\\(\\nu\\)"] }, 2],
  ["a real and a false Unicode escape", raw`{"a": "\u00e9\underline"}`, PLAIN, { a: "é\\underline" }, 1],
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
  ["bare quotes, where they are not repaired", '{"html": "<p class="a">"}', PLAIN],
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
  expect(readJsonTolerant(JSON.stringify(written), PLAIN, misplaced)).toEqual({ value, repairs });
});
