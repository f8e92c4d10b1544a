/*
 * Each text is masked and compared, then the two detectors are held against the result: the strict
 * one must agree with the masking, the loose one must find a hint in every row.
 */
import { expect, test } from "vitest";
import { containsPath, looksLikePath, redactPaths } from "./path-masking.ts";

test.each([
  [String.raw`mở C:\Users\an\bai.docx rồi in`, "mở <đường dẫn> rồi in"],
  [String.raw`mở C:\Users\Nguyễn Văn An\bai.docx rồi in`, "mở <đường dẫn> rồi in"],
  ["mở C:/users/Van An/bai.docx rồi in", "mở <đường dẫn> rồi in"],
  [String.raw`C:\Users\an và \alpha hay 1/2`, String.raw`<đường dẫn> và \alpha hay 1/2`],
  [String.raw`D:\de\kiem tra.pdf`, "<đường dẫn> tra.pdf"],
  [String.raw`ở \\may-chu\de\toan.docx`, "ở <đường dẫn>"],
  ["/HOME/an/x và FILE:///tmp/x", "<đường dẫn> và <đường dẫn>"],
  [String.raw`D:\a\bfile://x`, "<đường dẫn><đường dẫn>"],
  [String.raw`D:\tap.pdf, $f:\alpha\beta$, \\1\frac{1}{2}`, String.raw`D:\tap.pdf, $f:\alpha\beta$, \\1\frac{1}{2}`],
])("%s", (text, masked) => {
  expect(redactPaths(text)).toBe(masked);
  // Asked twice: a pattern that remembers its place answers differently.
  expect([containsPath(text), containsPath(text)]).toEqual([text !== masked, text !== masked]);
  expect(containsPath(masked)).toBe(false);
  // Holds for the TeX row too, which stays unmasked.
  expect(looksLikePath(text)).toBe(true);
});
