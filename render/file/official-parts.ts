/** The head and the signatures of a Vietnamese administrative document, where the rules for such documents put them. */
import type { PrintBlock, PrintInline } from "#core/artifact/print-document.ts";
import { codePointLength } from "#core/base/text.ts";
import { br, cell, joinLines, paragraph, row, SIGNATURE_SPACE, strong, table, textRun } from "../nodes.ts";
import { inlineWithMath, MAX_INLINES } from "./inline.ts";

export interface FileHead {
  /** The issuing organisation under those above it, separated by "|". */
  org: string | null;
  number: string | null;
  /** Place and date. */
  date: string | null;
  /** What an official letter, which has no title, is about. */
  subject: string | null;
  /** Print the national motto; with an organisation it is printed anyway. */
  nation: boolean;
}

export interface SignatureGroup {
  /** Each signer's lines, separated by "|". */
  signs: string[];
  recipients: string | null;
  date: string | null;
}

const NATION = "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM";
const MOTTO = "Độc lập - Tự do - Hạnh phúc";

const barParts = (text: string) =>
  text
    .split("|")
    .map((part) => part.trim())
    .filter(Boolean);

const italic = (text: string): PrintInline => ({ t: "em", c: inlineWithMath(text) });
const bold = (text: string): PrintInline => ({ t: "strong", c: inlineWithMath(text) });

const dateLine = (date: string | null) => (date ? [paragraph(["right", "italic"], ...inlineWithMath(date))] : []);

const numberLine = (number: string) => (/^số(?!\p{L})/iu.test(number) ? number : `Số: ${number}`);

const subjectOfLetter = (subject: string) => subject.replace(/^(?:(?:v\/v|về việc)[\s:.–-]+)?/iu, "V/v ");

/** As wide as the organisation's longest line asks, and never so wide that the nation's name would wrap. */
const organisationWidth = (parts: string[]) =>
  Math.min(45, Math.max(34, Math.ceil(Math.max(0, ...parts.map(codePointLength)) * 1.7) + 4));

function headerTable(org: string, { number, date, subject }: FileHead) {
  const parts = barParts(org).map((part) => part.toLocaleUpperCase("vi"));
  const above = parts.slice(0, -1);
  const unit = cell([strong(parts.at(-1) ?? "")], ["center", "small"]);
  const line = cell([], ["ruled"]);
  const left =
    above.length > 0
      ? [cell(joinLines(above.map((part) => [textRun(part)])), ["center", "small"]), unit, line]
      : [unit, line, cell([])];
  const right = [cell([strong(NATION)], ["center", "small"]), cell([strong(MOTTO)], ["center"]), line];
  if (number || date || subject) {
    const lines = [number && numberLine(number), subject && subjectOfLetter(subject)].filter(Boolean);
    left.push(cell(joinLines(lines.map((text) => inlineWithMath(text!))), ["center"]));
    right.push(cell(inlineWithMath(date ?? ""), ["center", "italic"]));
  }
  const width = organisationWidth(parts);
  return table(
    ["header"],
    [width, 100 - width],
    0,
    left.map((leftCell, at) => row([leftCell, right[at]!])),
  );
}

export function fileHeaderBlocks(head: FileHead): PrintBlock[] {
  if (head.org) return [headerTable(head.org, head)];
  const motto = [paragraph(["center", "bold"], NATION, br, MOTTO), paragraph(["ruled"])];
  const subject = head.subject ? [paragraph(["center", "bold"], ...inlineWithMath(head.subject))] : [];
  return [...(head.nation ? motto : []), ...dateLine(head.date), ...subject];
}

function recipientsContent(text: string | null) {
  const recipients = (text ?? "")
    .split(/[;\n]/)
    .map((piece) => piece.replace(/^[-+•\s]+|[.,\s]+$/g, ""))
    .filter(Boolean);
  if (recipients.length === 0) return [];
  const lines = recipients.map((name, at) => inlineWithMath(`- ${name}${at < recipients.length - 1 ? ";" : "."}`));
  return joinLines([[strong(italic("Nơi nhận:"))], ...lines]).slice(0, MAX_INLINES);
}

/** Titles in bold and notes such as "(Ký, ghi rõ họ tên)" in italics; then, under room to sign, the name. */
function signerCell(text: string, date: string | null) {
  const parts = barParts(text);
  const name = parts.length > 1 && !parts.at(-1)!.startsWith("(") ? parts.pop() : undefined;
  const lines = [
    ...(date ? [italic(date)] : []),
    ...parts.map((part) => (part.startsWith("(") ? italic(part) : bold(part))),
  ];
  const content = [...joinLines(lines.map((line) => [line])), ...(name ? [...SIGNATURE_SPACE, bold(name)] : [])];
  return cell(content.slice(0, MAX_INLINES), ["center"]);
}

export function fileSignatureBlocks({ signs, recipients, date }: SignatureGroup): PrintBlock[] {
  const sentTo = recipientsContent(recipients);
  if (signs.length === 1) return [table(["sign"], [45, 55], 0, [row([cell(sentTo), signerCell(signs[0]!, date)])])];
  const signers = signs.slice(0, 3).map((sign) => signerCell(sign, null));
  return [
    ...dateLine(date),
    ...(signers.length > 0 ? [table(["sign"], signers.length === 2 ? [50, 50] : [34, 33, 33], 0, [row(signers)])] : []),
    ...(sentTo.length > 0 ? [paragraph([], ...sentTo)] : []),
  ];
}
