/**
 * Refuses a generated slide that would load, send or store something. The deck's sandbox is what stops such a slide;
 * this check keeps it from being saved as a good one.
 */
import type { SlideCode } from "#core/teach/deck-skills.ts";
import type { SlideKind } from "#core/teach/slide.ts";
import { problemList } from "../text-guard.ts";

/** Those that load or run something, and those that belong to the page around the slide. */
const FORBIDDEN_TAGS = new Set(
  "script iframe object embed link meta base form img style section main body html head".split(" "),
);

const FORBIDDEN_SCRIPT_APIS = Object.entries({
  "fetch(": /\bfetch\s*\(/,
  XMLHttpRequest: /\bXMLHttpRequest\b/,
  WebSocket: /\bWebSocket\b/,
  "import()": /\bimport\s*\(/,
  localStorage: /\blocalStorage\b/,
  sessionStorage: /\bsessionStorage\b/,
  indexedDB: /\bindexedDB\b/,
  "document.cookie": /\bdocument\s*\.\s*cookie\b/,
  postMessage: /\bpostMessage\b/,
  // Also with a vendor's prefix.
  RTCPeerConnection: /RTCPeerConnection\b/,
});

/** They look like addresses, but nothing is loaded from them. */
const XML_NAMESPACES = /http:\/\/www\.w3\.org\/(?:2000\/svg|1999\/xlink|1998\/Math\/MathML|1999\/xhtml)/gi;

type Tag = { name: string; attrs: [name: string, value: string][] };

/** Finds start and end tags alike. It knows no comments, so that none can hide a tag; names are in lower case. */
function scanTags(html: string) {
  const tagStart = /<\/?([a-z][^ \n\t\r\f/>]*)/gi;
  const attribute =
    /[ \n\t\r\f/]*([^ \n\t\r\f/>][^ \n\t\r\f/>=]*)(?:[ \n\t\r\f]*=[ \n\t\r\f]*(?:"([^"]*)"?|'([^']*)'?|([^ \n\t\r\f>]*)))?/y;
  const tags: Tag[] = [];
  for (let start = tagStart.exec(html); start; start = tagStart.exec(html)) {
    const attrs: Tag["attrs"] = [];
    attribute.lastIndex = tagStart.lastIndex;
    for (let found = attribute.exec(html); found; found = attribute.exec(html)) {
      const [, name, doubleQuoted, singleQuoted, bare] = found;
      attrs.push([name!.toLowerCase(), doubleQuoted ?? singleQuoted ?? bare ?? ""]);
      tagStart.lastIndex = attribute.lastIndex;
    }
    tags.push({ name: start[1]!.toLowerCase(), attrs });
  }
  return tags;
}

const characterOf = (digits: string, radix: number) =>
  String.fromCodePoint(Math.min(Number.parseInt(digits, radix), 0x10ffff));

/** Undoes the disguises through which a browser still reads the scheme of an address. */
const decodeAttributeValue = (value: string) =>
  value
    .replace(/&#x([0-9a-f]+);?/gi, (_, digits) => characterOf(digits, 16))
    .replace(/&#(\d+);?/g, (_, digits) => characterOf(digits, 10))
    .replace(/&colon;/gi, ":")
    .replace(/&(?:tab|newline);/gi, "")
    .replace(/[\u0000-\u0020]/g, "")
    .toLowerCase();

const tagFindings = ({ name, attrs }: Tag) => [
  FORBIDDEN_TAGS.has(name) && `HTML có thẻ <${name}> không được dùng`,
  ...attrs.flatMap(([attribute, value]) => [
    /^on[a-z]/.test(attribute) && "HTML có thuộc tính sự kiện on...=, tương tác chỉ viết trong JS",
    decodeAttributeValue(value).includes("javascript:") && "HTML có liên kết javascript:",
  ]),
];

export function checkSlideCode({ html, js }: Pick<SlideCode, "html" | "js">, kind?: SlideKind) {
  const tags = scanTags(html);
  const hasQuestion = tags.some(({ attrs }) => attrs.some(([name]) => name === "data-lx-cau"));
  return problemList(
    ...tags.flatMap(tagFindings),
    /https?:/i.test(html.replace(XML_NAMESPACES, "")) && "HTML có địa chỉ http: hoặc https:",
    ...FORBIDDEN_SCRIPT_APIS.map(([name, use]) => use.test(js) && `JS dùng ${name}, không được phép`),
    kind === "quiz" && !hasQuestion && "Slide trắc nghiệm chưa có câu nào (data-lx-cau)",
  );
}
