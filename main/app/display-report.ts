/**
 * The content of a report about an answer that was shown wrongly: the stored answer, without the paths of this machine
 * and cut to the size that the backend takes. Pictures of figures go first, then the text beside the blocks, then the
 * longest texts one by one.
 */
import type { AiSource } from "#core/ai/source.ts";
import { DISPLAY_REPORT_LIMITS, type DisplayReportContent, type ReportSurface } from "#core/app/display-report.ts";
import { reportJsonBytes, utf8Length } from "#core/base/byte-size.ts";
import { redactPaths } from "#core/base/path-masking.ts";
import type { MessageRecord } from "#data/assistant/messages.ts";

const CUT_MARK = " [đã cắt]";

/** What a text may not hold is replaced: NUL, halves of characters, and the paths of this machine. */
const sanitizeReportText = (text: string) => redactPaths(text.replaceAll("\0", "\uFFFD").toWellFormed());

type StringLeaf = { holder: Record<string, unknown>; key: string };

const textAt = ({ holder, key }: StringLeaf) => holder[key] as string;

/** Every place inside the value that holds a text, depth first. */
function reportStringLeaves(value: unknown): StringLeaf[] {
  if (typeof value !== "object" || value === null) return [];
  const holder = value as Record<string, unknown>;
  return Object.entries(holder).flatMap(([key, inner]) =>
    typeof inner === "string" ? { holder, key } : reportStringLeaves(inner),
  );
}

const textBytes = (text: string) => utf8Length(JSON.stringify(text));

/**
 * The longest beginning of the text that takes at most so many bytes with the mark, or the mark alone. It is masked
 * again, because what stands before a cut may only now read as a path.
 */
function cutToBytes(text: string, bytes: number) {
  const characters = [...text];
  const beginning = (length: number) => redactPaths(characters.slice(0, length).join("")) + CUT_MARK;
  let low = 0;
  let high = characters.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (textBytes(beginning(middle)) <= bytes) low = middle;
    else high = middle - 1;
  }
  return beginning(low);
}

export function buildDisplayReport(
  message: Pick<MessageRecord, "text" | "blocks" | "kieu" | "createdAt">,
  { aiSource, surface }: { aiSource: AiSource; surface: ReportSurface },
) {
  const blocks: unknown[] = JSON.parse(
    JSON.stringify(message.blocks.slice(0, DISPLAY_REPORT_LIMITS.blocks)),
    (_, value) => (typeof value === "string" ? sanitizeReportText(value) : value),
  );
  const content: DisplayReportContent = {
    text: sanitizeReportText(message.text),
    blocks,
    kieu: message.kieu,
    aiSource,
    surface,
    answeredAt: message.createdAt,
    trimmed: message.blocks.length > blocks.length,
  };
  const bytesTooMany = () => reportJsonBytes(content) - DISPLAY_REPORT_LIMITS.content;
  if (bytesTooMany() <= 0) return content;

  content.trimmed = true;
  for (const { holder, key } of reportStringLeaves(blocks)) if (key === "svg") holder[key] = "";
  if (bytesTooMany() <= 0) return content;

  if (blocks.length > 0) content.text = "";
  let tooMany = bytesTooMany();
  const leaves: StringLeaf[] = [...reportStringLeaves(blocks), { holder: content, key: "text" }];
  const longestFirst = leaves
    .filter((leaf) => !textAt(leaf).endsWith(CUT_MARK))
    .sort((one, other) => textAt(other).length - textAt(one).length);
  for (const leaf of longestFirst) {
    const text = textAt(leaf);
    if (tooMany <= 0 || text === "") break;
    const cut = cutToBytes(text, textBytes(text) - tooMany);
    leaf.holder[leaf.key] = cut;
    tooMany -= textBytes(text) - textBytes(cut);
  }
  if (tooMany > 0) content.blocks = [];
  return content;
}
