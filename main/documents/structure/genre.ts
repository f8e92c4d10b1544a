/** Tells from the look and the wording of a document what kind of thing it is. */
import { isBlank } from "#core/base/plain-text.ts";
import type { DocumentBlock, DocumentReading } from "#core/documents/reading.ts";
import type { DocumentKind, Genre } from "#core/documents/vocabulary.ts";
import type { DocumentRecord } from "#data/documents/records.ts";
import { tableRows } from "./block-texts.ts";
import { foldWords, isContent, isLesson } from "./sections.ts";

type Reading = Pick<DocumentReading, "pages" | "blocks" | "sections" | "nodes">;

const LEAST_ARTICLES = 3;
const LEAST_CREDIT_ROWS = 4;

/** Old fonts and careless typists have the Icelandic ð for đ. */
const fold = (text: string) => foldWords(text.replace(/[Ðð]/g, "d"));
/**
 * Both sides are padded with spaces so that whole words match: "so tc" is found in "so tc 3" but
 * not in "so tch".
 */
const holdsWords = (folded: string, words: string) => ` ${folded} `.includes(` ${words} `);
const beginsWith = (folded: string, words: string) => folded === words || folded.startsWith(`${words} `);
const atLeastTwo = (...signs: boolean[]) => signs.filter(Boolean).length >= 2;

/** The first rule that holds decides. */
export function detectGenre(kind: DocumentKind, reading: Reading): Genre {
  const { sections, nodes } = reading;
  const blocks = reading.blocks.filter(isContent);
  // A pptx needs no further look, a PDF has to look like slides, and a docx goes straight on to
  // the wording.
  if (kind === "pptx" || (kind === "pdf" && looksLikeSlides(reading.pages, blocks))) return "slides";

  const texts = blocks
    .flatMap(({ text, cells }) => [text, ...(cells ?? []).map((cell) => cell.text)])
    .filter((text) => !isBlank(text));
  const folded = texts.map(fold);
  // The raw text keeps its capitals for the outcome codes. The folded one is joined with spaces,
  // so a phrase that runs over from one block or cell into the next is still found.
  const [raw, allFolded] = [texts.join("\n"), ` ${folded.join(" ")} `];
  const says = (words: string) => allFolded.includes(` ${words} `);
  const opens = (words: string) => folded.some((text) => beginsWith(text, words));

  const articles = nodes.filter((node) => node.kind === "article" && node.props.external !== true);
  // All three signs are needed: with the motto and three articles but no text opening with "Căn
  // cứ", the search goes on to the later rules.
  if (says("cong hoa xa hoi chu nghia viet nam") && articles.length >= LEAST_ARTICLES && opens("can cu")) {
    return "regulation";
  }

  const tables = blocks.filter(({ type }) => type === "table");
  // "CLO1" and "CLO 1" both count, while lower case or a letter or digit just before the code does
  // not. A node of that kind is enough without any text.
  const hasOutcomes = (code: "CLO" | "PLO") =>
    new RegExp(String.raw`(?<![\p{L}\p{N}])${code} ?\d`, "u").test(raw) ||
    nodes.some((node) => node.kind === code.toLowerCase());
  const [hasProgramOutcomes, hasCredits] = [hasOutcomes("PLO"), tables.some(isCreditTable)];
  // This stands before the syllabus rule because a program may also name course codes and CLOs,
  // which would already make two signs of a syllabus.
  if (hasProgramOutcomes && hasCredits) return "program";

  const namesCourseOutcomes = says("chuan dau ra hoc phan") || says("chuan dau ra cua hoc phan");
  if (atLeastTwo(says("ma hoc phan"), namesCourseOutcomes, hasOutcomes("CLO"), tables.some(isWeekTable))) {
    return "syllabus";
  }
  // Outcomes together with credits have returned above, so what is left here is the phrase with
  // one of the two.
  if (atLeastTwo(hasProgramOutcomes, says("khoi luong kien thuc toan khoa"), hasCredits)) return "program";

  // The four letters may stand in one line, as in "A. 1 B. 2 C. 3 D. 4", or each in a block or
  // cell of its own.
  const hasOptions = [..."ABCD"].every((letter) => {
    const option = new RegExp(String.raw`(?:^|\s)${letter}\.\s`);
    return texts.some((text) => option.test(text));
  });
  // Whole words again: "Câu 12" folds to "cau 12" and does not open with "cau 1".
  if (atLeastTwo(opens("cau 1"), hasOptions, says("thoi gian lam bai"))) return "exam";

  const headings = blocks.filter(({ type }) => type === "heading").map(({ text }) => fold(text));
  const hasLessons = sections.some(isLesson) || headings.some((text) => /^bai \d/.test(text));
  const hasPractice = headings.some((text) => beginsWith(text, "luyen tap") || beginsWith(text, "van dung"));
  if (hasLessons && hasPractice) return "textbook";

  const numbers = (pattern: RegExp) => sections.some(({ numbering }) => pattern.test(numbering ?? ""));
  if ((numbers(/^Chương/) || opens("chuong")) && numbers(/^\d{1,2}\.\d{1,2}/)) return "course_text";
  return "other";
}

/**
 * The two length checks matter because `every` holds for an empty list. Pages without content
 * blocks are not asked for a heading, but their shape still counts.
 */
function looksLikeSlides(pages: Reading["pages"], blocks: DocumentBlock[]) {
  const filled = [...Map.groupBy(blocks, ({ pageNo }) => pageNo).values()];
  return (
    pages.length > 0 &&
    pages.every(({ width, height }) => width > height) &&
    filled.length > 0 &&
    filled.every((page) => page.some(({ type }) => type === "heading"))
  );
}

/**
 * The first row counts as a header even where its cells are not flagged as one.
 */
const isCreditTable = ({ cells }: DocumentBlock) =>
  !!cells &&
  tableRows(cells).length >= LEAST_CREDIT_ROWS &&
  cells.some(
    ({ header, row, text }) =>
      (header || row === 0) && ["tin chi", "so tc"].some((words) => holdsWords(fold(text), words)),
  );

const isWeekTable = ({ cells }: DocumentBlock) => !!cells?.some(({ text }) => beginsWith(fold(text), "tuan"));

/** What the teacher or the AI chose outlasts a new reading; what was detected is detected again. */
export const genreFor = ({ kind, genre, genreSource }: DocumentRecord, reading: Reading) =>
  genre && (genreSource === "user" || genreSource === "model")
    ? { genre, genreSource }
    : { genre: detectGenre(kind, reading), genreSource: "detected" as const };
