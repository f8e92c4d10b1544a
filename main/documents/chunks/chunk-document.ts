/** Cuts a read document into chunks along the seams of its genre: articles, slides, questions, exercises, theorems. */
import { CHUNK_MAX_CHARS, type ChunkUnit } from "#core/documents/chunk.ts";
import type { ChunkCheck, DocumentBlock } from "#core/documents/reading.ts";
import { CHUNK_CHECK_MAX_BLOCKS } from "#core/documents/vocabulary.ts";
import { clipLabel, foldWords, isClause, isPoint, lineage, sectionsBelow } from "../structure/sections.ts";
import { coverageViolations, rechunkViolations } from "./coverage.ts";
import { flowUnits, mergeSmallUnits } from "./flow.ts";
import { buildChunks, type ChunkPlan, type DocumentToCut } from "./records.ts";
import { documentRuns, groupNeighbours, type Run, unitOf } from "./run.ts";

/**
 * Plans units run by run, numbers them, then checks the result against the document. The check
 * decides whether the cut is kept or the sections at fault are cut again.
 */
export function chunkDocument(document: DocumentToCut) {
  // Merging happens within one run, so a scrap at the end of a run never slips into the next.
  const plans = documentRuns(document).flatMap((run) => mergeSmallUnits(run, genreUnits(run)));
  const cut = buildChunks(document, plans);
  const violations = coverageViolations(document, cut);
  const pass = violations.length === 0;
  const chunks = pass ? cut : rechunkViolations(document, cut, violations);
  const blocks = violations.slice(0, CHUNK_CHECK_MAX_BLOCKS);
  // The report describes the first cut: pass stays false and the violations stay counted after the
  // repair, while chunks counts what is really returned. The list of blocks is capped, the count
  // is not.
  return { chunks, g10: { chunks: chunks.length, pass, violations: violations.length, blocks } satisfies ChunkCheck };
}

function genreUnits(run: Run): ChunkPlan[] {
  const { genre, kind, sections } = run.document;
  const numbering = sections.get(run.section)?.numbering ?? "";
  // Text of a regulation outside an article has no such numbering and falls through to the plain
  // flow at the end.
  if (genre === "regulation" && /^Điều \d/.test(numbering)) return articleUnits(run, numbering);
  if (genre === "slides" && (kind === "pptx" || kind === "pdf")) return slideUnits(run);
  if (genre === "exam") return markerUnits(run, "question", questionLabel);
  if (genre === "textbook") return markerUnits(run, "question", (block) => exerciseLabel(run, block));
  if (genre === "course_text") return markerUnits(run, "passage", statementLabel);
  return flowUnits(run, run.blocks);
}

/** A long article is cut between its clauses, a long clause between its points. */
function articleUnits(run: Run, article: string) {
  const { sections, sizeOf } = run.document;
  // An article exactly at the limit still stays whole.
  if (sizeOf(run.blocks) <= CHUNK_MAX_CHARS) return [unitOf(run, "article", article, run.blocks)];
  // Undefined for a block that stands directly under the article, such as its heading; those
  // blocks form a group of their own.
  const clauseOf = (block: DocumentBlock) => sectionsBelow(sections, block, run.section).find(isClause);
  const pointOf = (block: DocumentBlock) => sectionsBelow(sections, block, run.section).find(isPoint);
  return flowUnits(run, run.blocks, {
    group: (blocks) => groupNeighbours(blocks, clauseOf),
    split: (blocks) => groupNeighbours(blocks, pointOf),
    unit: () => "article",
    label(blocks) {
      const numbers = [...new Set(blocks.map(clauseOf))].map((clause) => clause?.numbering?.slice("Khoản ".length));
      // With the heading or other text outside the clauses in it, a unit takes the bare article.
      // In the test "Điều 2" and its clause 1 give "Điều 2", the next clauses "khoản 2-4 Điều 2".
      if (numbers.includes(undefined)) return article;
      return clipLabel(`khoản ${numbers.length > 1 ? `${numbers[0]}-${numbers.at(-1)}` : numbers[0]} ${article}`);
    },
  });
}

/**
 * Grouped by page whatever the length: a slide is not cut even when it exceeds the limit.
 */
const slideUnits = (run: Run) =>
  [...Map.groupBy(run.blocks, ({ pageNo }) => pageNo)].map(([page, blocks]) =>
    unitOf(run, "slide", `Slide ${page}`, blocks),
  );

/** A marker is a block that has a label. It opens a unit, which takes what follows for as long as that fits. */
function markerUnits(run: Run, unit: ChunkUnit, labelOf: (block: DocumentBlock) => string | undefined) {
  const { sizeOf } = run.document;
  // The first stretch has no label and holds whatever precedes the first marker.
  const stretches: { label?: string; blocks: DocumentBlock[] }[] = [{ blocks: [] }];
  for (const block of run.blocks) {
    const [label, last] = [labelOf(block), stretches.at(-1)!];
    // Only a labelled stretch can overflow. One without a label may grow freely, because flowUnits
    // cuts it afterwards.
    const overflows = last.label !== undefined && sizeOf([...last.blocks, block]) > CHUNK_MAX_CHARS;
    // A block that overflows opens a stretch without a label, so what follows, up to the next
    // marker, becomes running text and not part of the question.
    if (label !== undefined || overflows) stretches.push({ label, blocks: [block] });
    else last.blocks.push(block);
  }
  return stretches.flatMap(({ label, blocks }) =>
    label ? [unitOf(run, unit, label, blocks)] : flowUnits(run, blocks),
  );
}

/**
 * The lookahead refuses a longer number or a letter right behind it: "Câu 1234" and "Câu 1a" are
 * no markers.
 */
const QUESTION = /^Câu\s+(\d{1,3})(?![\p{L}\p{N}])/iu;
const EXERCISE = /^(Bài tập|Bài|Câu)\s+(\d{1,3})(?![\p{L}\p{N}])/u;
/**
 * Written without diacritics and in lower case because it is tested against folded text.
 */
const EXERCISE_HEADING = /^(?:luyen tap|van dung|bai tap|cau hoi)\b/;
const STATEMENT =
  /^(Định nghĩa|Định lý|Định lí|Ví dụ|Hệ quả|Bổ đề|Mệnh đề)(?:\s+(\d{1,3}(?:\.\d{1,3}){0,2}))?(?![\p{L}\p{N}])/u;

function questionLabel({ text }: DocumentBlock) {
  const number = QUESTION.exec(text.trim())?.[1];
  return number && `Câu ${number}`;
}

/** In a textbook "Bài 3" is a lesson; only among exercises is it one of them. */
function exerciseLabel({ document }: Run, block: DocumentBlock) {
  const [, word, number] = EXERCISE.exec(block.text.trim()) ?? [];
  if (!word) return undefined;
  const section = document.sections.get(block.sectionId);
  const opensSection = block.type === "heading" && section?.firstBlock === block.id;
  // A heading whose section has sections below it is a lesson, not an exercise.
  if (opensSection && document.parents.has(section.id)) return undefined;
  // For a heading that opens its section the search starts at the parent, so that its own title
  // does not count as proof.
  const isAmongExercises = lineage(document.sections, opensSection ? section.parentId : block.sectionId).some(
    ({ title, numbering }) => [title, numbering ?? ""].some((name) => EXERCISE_HEADING.test(foldWords(name))),
  );
  // "Bài tập 4" counts anywhere, "Bài 4" and "Câu 4" only below an exercise heading.
  return word === "Bài tập" || isAmongExercises ? `${word} ${number}` : undefined;
}

function statementLabel({ text }: DocumentBlock) {
  const [, word, number] = STATEMENT.exec(text.trim()) ?? [];
  // The number is optional: "Định lý 1.2. Mọi dãy" gives "Định lý 1.2", and "Ví dụ: dãy hằng"
  // gives "Ví dụ".
  return number ? `${word} ${number}` : word;
}
