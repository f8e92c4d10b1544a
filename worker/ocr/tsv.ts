/** The words in Tesseract's answer, which is a table with a row for each page, block, paragraph, line and word. */

export interface OcrWord {
  /** Together these three name the word's line. */
  block: number;
  par: number;
  line: number;
  /** Pixels. */
  left: number;
  top: number;
  width: number;
  height: number;
  /** From 0 to 100. */
  conf: number;
  text: string;
}

const WORD_LEVEL = "5";
const TEXT_COLUMN = 11;

export const parseTsv = (tsv: string): OcrWord[] =>
  tsv.split("\n").flatMap((row) => {
    const columns = row.split("\t");
    const text = columns.slice(TEXT_COLUMN).join("\t").normalize("NFC").trim();
    if (columns[0] !== WORD_LEVEL || text === "") return [];
    const [, , block = 0, par = 0, line = 0, , left = 0, top = 0, width = 0, height = 0, conf = 0] =
      columns.map(Number);
    if (![left, top, width, height].every(Number.isFinite)) return [];
    return { block, par, line, left, top, width, height, conf: Number.isFinite(conf) ? Math.max(0, conf) : 0, text };
  });
