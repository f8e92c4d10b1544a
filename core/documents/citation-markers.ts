/** The markers by which an answer cites a block of a source, "[b:" block id "]", in every form that a model writes them. */

const GAP = String.raw`[ \t]*`;
/** Tried only where a run of blanks begins: a model that pads a table can write thousands of them. */
const GAP_BEFORE = String.raw`(?:(?<![ \t])[ \t]+)?`;
const WORD_START = String.raw`(?<![\p{L}\p{N}])`;
const ID_SO_FAR = String.raw`[\da-f:p-]*`;

const BLOCK_ID = String.raw`[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}:p\d{1,3}:b\d{1,5}`;

/** The exact form, as the source of a pattern; its one group is the block id. */
export const CITATION_MARKER = String.raw`\[b:(${BLOCK_ID})\]`;

/** With or without its brackets, with stray blanks, in any letter case. */
const LOOSE_CITATION_MARKER = String.raw`(?:\[${GAP}|${WORD_START})b${GAP}:${GAP}[\da-f-]*:?${GAP}p\d{1,3}${GAP}:${GAP}b\d{1,5}${GAP}\]?`;

/** The start of a marker, at the end of a text that is still being written or was cut off. Unlike "b:3000", no price. */
const PARTIAL_CITATION_MARKER = `(?:${[
  String.raw`\[${GAP}(?:b${GAP}(?::${GAP}${ID_SO_FAR})?)?`,
  String.raw`\(${GAP}b${GAP}:${GAP}${ID_SO_FAR}`,
  String.raw`${WORD_START}b:[\da-f]{8}-${ID_SO_FAR}`,
].join("|")})$`;

export const CITATION_MARKERS = new RegExp(CITATION_MARKER, "g");
export const LOOSE_CITATION_MARKERS = new RegExp(LOOSE_CITATION_MARKER, "giu");
const CITED_BLOCK_ID = new RegExp(String.raw`(?<=\[b:)${BLOCK_ID}(?=\])`, "g");
const EVERY_MARKER = new RegExp(GAP_BEFORE + LOOSE_CITATION_MARKER, "giu");
const LAST_PARTIAL_MARKER = new RegExp(GAP_BEFORE + PARTIAL_CITATION_MARKER, "iu");

/** The text for a reader who cannot follow a citation: without the markers and the blanks before them. */
export const stripCitationMarkers = (text: string) => text.replace(EVERY_MARKER, "").replace(LAST_PARTIAL_MARKER, "");

/** Without a marker that the text breaks off in. With `keepComplete`, one that lacks only its closing bracket stays. */
export function cutPartialMarker(text: string, keepComplete: boolean) {
  const tail = LAST_PARTIAL_MARKER.exec(text);
  const isKept = !tail || (keepComplete && tail[0].search(LOOSE_CITATION_MARKERS) >= 0);
  return isKept ? text : text.slice(0, tail.index);
}

export const citationMarker = (blockId: string) => `[b:${blockId}]`;

/** The blocks that a text cites by markers in their exact form. */
export const citedBlockIds = (text: string) => text.match(CITED_BLOCK_ID) ?? [];

/** A block as the AI is given it. */
export const markedLine = (blockId: string, text: string) => `${citationMarker(blockId)} ${text}`;

/** Every text of a document passes here on its way to the AI, so that no document can forge a marker. */
export const defuseMarkers = (text: string) => text.replace(/\[(?=[ \t]*b[ \t]*:)/gi, "(");
