import { expect, test } from "vitest";
import { descendantsNamed, parseXml } from "./xml.ts";

test("keeps names, texts and values as they are meant", () => {
  const xml = `<?xml version="1.0"?><!-- <x> --><w:p a="1" bare b = 'x > "y"' a="&#x1EA1;&#273;"><a:t> </a:t>&amp;lt;&nbsp;<![CDATA[&lt;]]><w:br c="/"/></w:p><later/>`;
  expect(parseXml(xml)).toEqual({
    name: "w:p",
    attrs: { a: "ạđ", b: 'x > "y"' },
    children: [
      { name: "a:t", attrs: {}, children: [" "] },
      "&lt;&nbsp;",
      "&lt;",
      { name: "w:br", attrs: { c: "/" }, children: [] },
    ],
  });
});

test.each([
  ["<a><!-- ", "unclosed comment"],
  ["<a><![CDATA[", "unclosed CDATA"],
  ["<?xml", "unclosed declaration"],
  ["<a></a", "unclosed end tag"],
  ["<w:p><w:r></w:p>", "unexpected </w:p>"],
  ["</>", "unexpected </>"],
  ['<a b="></a>', "unclosed tag"],
  ["<w:p>", "unclosed <w:p>"],
  ["text", "no root element"],
  ["<a>&#1114112;</a>", "Invalid code point"],
])("refuses %s", (xml, message) => expect(() => parseXml(xml)).toThrow(message));

test("searches neither inside a match nor behind a barrier, at any depth", () => {
  const deep = `${"<d>".repeat(50_000)}<m id="3"/>${"</d>".repeat(50_000)}`;
  const root = parseXml(`<r><m id="1"><m/></m><stop><m/></stop><x><m id="2"/></x>${deep}</r>`);
  expect(descendantsNamed(root, "m", "stop").map(({ attrs }) => attrs.id)).toEqual(["1", "2", "3"]);
});
