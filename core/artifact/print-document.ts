/**
 * Papers to print: the main process lays out exams, lesson plans and reports in this form, turns it into PDF and DOCX
 * files, and sends it to the interface for the preview.
 */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { ExamCode } from "./exam-code.ts";

/** A run of text within a block. */
export type PrintInline =
  | { t: "text"; s: string }
  /** TeX; `display` sets it as a displayed formula, and `scale` smaller than the words around it. */
  | { t: "math"; tex: string; display?: true; scale?: number }
  | { t: "strong"; c: PrintInline[] }
  | { t: "em"; c: PrintInline[] }
  | { t: "br" }
  /** `n` dots to write on by hand. */
  | { t: "dots"; n: number }
  /** The number of pages of the printed document. */
  | { t: "pages" };

export const PrintInline: z.ZodType<PrintInline> = z.lazy(() => inline);

const group = z.array(PrintInline).max(500);

const scale = z.number().positive().max(1).optional();

const inline = z.discriminatedUnion("t", [
  z.strictObject({ t: z.literal("text"), s: Utf16Text(0, 10_000) }),
  z.strictObject({ t: z.literal("math"), tex: Utf16Text(1, 4000), display: z.literal(true).optional(), scale }),
  z.strictObject({ t: z.literal("strong"), c: group }),
  z.strictObject({ t: z.literal("em"), c: group }),
  z.strictObject({ t: z.literal("br") }),
  z.strictObject({ t: z.literal("dots"), n: z.int().min(1).max(120) }),
  z.strictObject({ t: z.literal("pages") }),
]);

const content = z.array(PrintInline).max(2000);

/** What a paragraph, a table, a row or a cell is; the renderers give each its look. */
export const PRINT_CLASSES = [
  "center",
  "right",
  "bold",
  "italic",
  "small",
  "muted",
  "title", // the document title (centred, larger, bold)
  "section", // a section heading, kept with what follows
  "note", // a note (italic)
  "question", // the stem paragraph of a multiple-choice question, kept with its options
  "essay", // the stem paragraph of an essay
  "end", // the closing line of a paper
  "header", // the two-column heading table of a paper
  "namebox", // the framed table for the candidate's name, class, number, score and the teacher's remark
  "sheet", // the framed answer grid in which candidates shade their choices
  "matrix", // the framed matrix table
  "spec", // the framed specification table
  "answers", // the framed answer-key table
  "guide", // an indented marking-guide paragraph
  "head", // a heading row of a table (bold, shaded)
  "total", // a total row of a table (bold)
  "activity", // the heading of a lesson activity
  "label", // a bold label paragraph, kept with what follows
  "steps", // a framed table of steps
  "sign", // the signature table (no frame, kept on one page)
  "codeline", // the table line that carries the exam-code box
  "codebox", // the framed cell with the exam code
  "keep", // a block that is not split across pages
  "figure", // a figure paragraph (centred); on a table, a data table set as a figure (framed, narrow, centred)
  "caption",
  "justify", // a justified paragraph
  "indent", // a paragraph whose first line is indented
  "ruled", // a short centred line drawn under the content (under a unit's name or a motto)
  "cut", // a dashed line across the page, where a tear-off part is cut off
] as const;
export const PrintClass = z.enum(PRINT_CLASSES);
export type PrintClass = z.infer<typeof PrintClass>;

const classes = z.array(PrintClass).max(6);

export const PrintCell = z.strictObject({
  cls: classes,
  /** How many columns the cell covers. */
  span: z.int().min(1).max(20),
  c: content,
});
export type PrintCell = z.infer<typeof PrintCell>;

export const PrintRow = z.strictObject({ cls: classes, cells: z.array(PrintCell).min(1).max(20) });
export type PrintRow = z.infer<typeof PrintRow>;

/** The longest SVG text of a printed figure. */
export const MAX_PRINT_FIGURE_SVG = 40_000;

/** Blocks do not nest. */
export const PrintBlock = z.discriminatedUnion("t", [
  z.strictObject({ t: z.literal("p"), cls: classes, c: content }),
  z.strictObject({
    t: z.literal("table"),
    cls: classes,
    /** Of the columns, in percent of the table's width. */
    widths: z.array(z.int().min(1).max(100)).min(1).max(20),
    /** How many of the first rows are headings. */
    head: z.int().min(0).max(3),
    rows: z.array(PrintRow).max(500),
    /** Of its type and its padding, when its words would not fit otherwise. */
    scale,
  }),
  z.strictObject({
    /** The options of a multiple-choice question, in `cols` columns or else two. */
    t: z.literal("options"),
    items: z.tuple([content, content, content, content]),
    cols: z.literal([1, 2, 4]).optional(),
  }),
  z.strictObject({
    t: z.literal("figure"),
    svg: Utf16Text(1, MAX_PRINT_FIGURE_SVG),
    /** Width and height in CSS pixels. */
    w: z.int().min(40).max(680),
    h: z.int().min(20).max(900),
    alt: Utf16Text(0, 300),
  }),
  /** A short centred line. */
  z.strictObject({ t: z.literal("rule") }),
  /** A page break. */
  z.strictObject({ t: z.literal("break") }),
]);
export type PrintBlock = z.infer<typeof PrintBlock>;

/**
 * "code" is the exam paper of one code. Exams of the older print layout come with an "appendix", later ones with
 * "answers" and "matrix". Research reports and files written in the chat are printed like a "lesson".
 */
export const PrintDocumentKind = z.enum(["code", "appendix", "lesson", "answers", "matrix"]);
export type PrintDocumentKind = z.infer<typeof PrintDocumentKind>;

export const PrintDocument = z.strictObject({
  kind: PrintDocumentKind,
  /** Null for all but exam papers. */
  code: ExamCode.nullable(),
  /** Printed on every page, with the page number. */
  footer: Utf16Text(1, 100),
  blocks: z.array(PrintBlock).max(5000),
});
export type PrintDocument = z.infer<typeof PrintDocument>;

/** What is printed across every page. */
export const Watermark = z.strictObject({
  /** The draft mark, on every export that is not clean. */
  draft: z.boolean(),
  /** A school's name, printed faintly. */
  school: Utf16Text(1, 200).nullable(),
});
export type Watermark = z.infer<typeof Watermark>;
