/**
 * Which blocks call the footnotes of a document. The reader files a PDF's note under the section that is open at the
 * foot of its page, which need not be the one that calls it. A Word file's notes follow their paragraph or table.
 */
import type { DocumentBlock } from "#core/documents/reading.ts";
import { calledMarks, footnoteMark, isRuleLine } from "#worker/layout/footnotes.ts";
import { isContent } from "./sections.ts";

/** The reader takes a note for a paragraph when it is hardly smaller than the text; its raised mark still tells. */
const isPageNote = ({ type, docxPath, text }: DocumentBlock) =>
  docxPath === null && (type === "footnote" || /^[⁰¹²³⁴⁵⁶⁷⁸⁹]{1,3} \p{Lu}/u.test(text));

/** A stored block has no size: any that is a bare number may be a raised mark. */
const marksIn = (block: DocumentBlock) => calledMarks(block, 0);

/** Short notes are read as one paragraph. A number after the end of a sentence may open the next of them. */
const LATER_NOTE = /(?<=[.;)] )(?=[\d*†‡([])|(?<= )(?=[⁰¹²³⁴⁵⁶⁷⁸⁹])/u;

/** Each note with the blocks that may have called it. */
export const footnoteCallers = (blocks: readonly DocumentBlock[]) => [
  ...pageNoteCallers(blocks),
  ...wordNoteCallers(blocks),
];

/** A paragraph's pictures and text boxes stand between it and its notes; their paths begin with its own. */
function wordNoteCallers(blocks: readonly DocumentBlock[]) {
  const callersOf = new Map<DocumentBlock, DocumentBlock[]>();
  let callers: DocumentBlock[] = [];
  for (const block of blocks) {
    const { type, docxPath } = block;
    if (docxPath === null) continue;
    if (type === "footnote") callersOf.set(block, callers);
    else callers = [...callers.filter((outer) => docxPath.startsWith(`${outer.docxPath}.`)), block];
  }
  return callersOf;
}

/**
 * A note without a mark goes on from the one before, also from the page before; where no block bears its mark, any on
 * the page may be the one.
 */
function pageNoteCallers(blocks: readonly DocumentBlock[]) {
  const callersOf = new Map<DocumentBlock, DocumentBlock[]>();
  const pages = Map.groupBy(blocks.filter(isContent), ({ pageNo }) => pageNo);
  let last: { pageNo: number; callers: DocumentBlock[] } | undefined;
  for (const note of blocks.filter((block) => isPageNote(block) && !isRuleLine(block.text))) {
    const { pageNo, text } = note;
    const body = pages.get(pageNo)!.filter((block) => !isPageNote(block));
    const calling = (mark: string | null) => (mark ? body.filter((block) => marksIn(block).includes(mark)) : []);
    const [mark = null, ...later] = text.split(LATER_NOTE).map(footnoteMark);
    const goesOn = mark === null && last && last.pageNo >= pageNo - 1;
    const own = goesOn ? last!.callers : calling(mark);
    last = { pageNo, callers: [...(own.length > 0 ? own : body), ...later.flatMap(calling)] };
    callersOf.set(note, last.callers);
  }
  return callersOf;
}
