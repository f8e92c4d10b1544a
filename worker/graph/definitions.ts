/** Finds the terms that a document defines: by a phrase, by quotation marks, or in a section made for definitions. */

import { truncateText } from "#core/base/plain-text.ts";
import type { BlockDraft } from "../block-draft.ts";
import { parseNumberingMarker } from "../text/markers.ts";
import { countWords, singleLine } from "../text/strings.ts";
import type { GraphDraft } from "./draft.ts";
import { chainOf, type SectionEntry } from "./sections.ts";

const MAX_DEFINITION = 300;
/** More words before "là" are the subject of an ordinary sentence. */
const MAX_TERM_WORDS = 8;

/**
 * The term is the shortest run that ends at punctuation or at the end of the text: "(sau đây gọi
 * tắt là Trường)" gives "Trường".
 */
const HEREINAFTER = /sau đây gọi (?:tắt )?là\s+["'“]?([^"'”),.;]{1,60}?)["'”]?(?=[),.;]|$)/giu;
const QUOTED_TERM = /["“]([^"”]{2,60})["”]\s+là\s/g;
const LIST_MARKER = /^(?:\d{1,2}[.)]|[a-zđ]\)|[-+*–•])\s*/;
/**
 * The optional middle keeps the verb out of the term: "Thiết bị số được hiểu là máy" gives "Thiết
 * bị số".
 */
const GLOSSARY_ENTRY = /^(.{2,80}?)(?:\s+(?:được\s+(?:hiểu|gọi|định nghĩa)|có nghĩa))?\s+là\s/u;

const GLOSSARY_TITLES = [
  "giải thích (?:từ ngữ|thuật ngữ)",
  "(?:các )?thuật ngữ(?: và (?:định nghĩa|từ viết tắt|chữ viết tắt))?",
  "(?:các )?định nghĩa",
  "các khái niệm",
  "danh mục (?:các )?(?:từ|chữ) viết tắt",
];
const GLOSSARY_TITLE = new RegExp(`^(?:${GLOSSARY_TITLES.join("|")})[ :.]*$`, "iu");

function isInGlossary(section: SectionEntry | null | undefined) {
  // Clauses and points are passed over, and only the first other section in the chain has its
  // title tested.
  const holder = chainOf(section).find(({ kind }) => kind !== "khoan" && kind !== "diem");
  return holder !== undefined && GLOSSARY_TITLE.test(singleLine(holder.title));
}

function termsOf({ type, text }: BlockDraft, section: SectionEntry | null | undefined) {
  const marked = [...text.matchAll(HEREINAFTER), ...text.matchAll(QUOTED_TERM)].map((match) => match[1]!);
  // A marked term counts in any section and rules out the looser glossary pattern, which is not
  // tried on headings either.
  if (marked.length > 0 || type === "heading") return marked;
  const term = GLOSSARY_ENTRY.exec(text.trim().replace(LIST_MARKER, ""))?.[1];
  // A colon, a semicolon, too many words or a numbering marker shows that the text before "là" is
  // not a bare term.
  const isTerm = term && !/[:;]/.test(term) && countWords(term) <= MAX_TERM_WORDS && !parseNumberingMarker(term);
  return isTerm && isInGlossary(section) ? [term] : [];
}

export function addDefinitions(graph: GraphDraft) {
  for (const [index, block] of graph.scanned) {
    if (block.type === "table") continue;
    for (const label of termsOf(block, graph.sectionOf[index]).map(singleLine).filter(Boolean)) {
      const props = { definition: truncateText(block.text, MAX_DEFINITION) };
      // The key is in lower case, so spellings that differ only in capitals share one key.
      const { ref } = graph.mergeNode(`term ${label.toLowerCase()}`, { kind: "term", label, props, evidence: [index] });
      graph.cite("defines", index, ref);
    }
  }
}
