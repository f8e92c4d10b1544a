/*
 * Feeds small pieces of markup and script to checkSlideCode and compares the whole list of
 * problems, so an extra finding fails as surely as a missing one.
 */
import { expect, test } from "vitest";
import { checkSlideCode } from "./slide-code.ts";

const EVENT = "HTML có thuộc tính sự kiện on...=, tương tác chỉ viết trong JS";
const LINK = "HTML có liên kết javascript:";

// Tag names inside a quoted value don't count, those inside a comment do. Two event attributes
// give one message, as repeats are merged.
test.each([
  ['<svg xmlns="http://www.w3.org/2000/svg"></svg> a < img', []],
  ['<p title="<img onload=x>">online javascript: fetch(1)</p>', []],
  ["<!-- </IMG> -->", ["HTML có thẻ <img> không được dùng"]],
  ['<p class="a"onclick = x><svg/onload=y>', [EVENT]],
  [`<p a="1" ="><p onclick=x>">`, [EVENT]],
  ["<a href=JaVa&#x73;cript&colon;x>", [LINK]],
  ["<a href=' &#106ava&Tab;scr\nipt:x", [LINK]],
  ['<a href="&#99999999999;HTTPS://x">', ["HTML có địa chỉ http: hoặc https:"]],
])("markup: %s", (html, problems) => expect(checkSlideCode({ html, js: "" })).toEqual(problems));

// "prefetch(" must pass because the name has to start at a word boundary, and markup in a script
// string isn't scanned for tags.
test.each([
  ["prefetch(1); '<img>'", []],
  ["fetch (1); document\n.cookie", ["fetch(", "document.cookie"]],
  ["new webkitRTCPeerConnection()", ["RTCPeerConnection"]],
])("script: %s", (js, names) => {
  expect(checkSlideCode({ html: "", js })).toEqual(names.map((name) => `JS dùng ${name}, không được phép`));
});

// The quiz marker counts only as an attribute, in either case.
test("only a quiz slide needs a question, and the word in its text is none", () => {
  const slide = { html: "<p>data-lx-cau</p>", js: "" };
  expect(checkSlideCode(slide, "kien_thuc")).toEqual([]);
  expect(checkSlideCode(slide, "quiz")).toEqual(["Slide trắc nghiệm chưa có câu nào (data-lx-cau)"]);
  expect(checkSlideCode({ html: "<div DATA-LX-CAU>", js: "" }, "quiz")).toEqual([]);
});
