/**
 * The matrix as a file for a spreadsheet: a line for each topic, with its four counts. Nothing is quoted. The counts
 * are the last four fields of a line, so a topic may hold the separator itself.
 */
import { foldAccents, isBlank, truncateText, withoutControlChars } from "../base/plain-text.ts";
import { type Matrix, newRowKey } from "./matrix.ts";
import { type CellCounts, MAX_CELL_COUNT, MAX_MATRIX_ROWS, MAX_TOPIC_LENGTH, type MatrixRow } from "./setup.ts";

/** `isCut`: the file's name for the topic is longer than a matrix holds. */
export type MatrixCsvRow = Pick<MatrixRow, "chuDe" | "cau"> & { isCut?: true };

/** Without it, spreadsheets take the file for one in the machine's code page. */
const BYTE_ORDER_MARK = "\ufeff";
const HEADER = ["Chủ đề", "Nhận biết", "Thông hiểu", "Vận dụng", "VD cao"];
const COUNT_FIELDS = 4;

export function matrixCsvText(matrix: Matrix) {
  const lines = [HEADER, ...matrix.map(({ chuDe, cau }) => [chuDe.replace(/\r\n|\r|\n/g, " "), ...cau])];
  return BYTE_ORDER_MARK + lines.map((fields) => `${fields.join(";")}\r\n`).join("");
}

export function decodeMatrixCsv(bytes: Uint8Array | ArrayBuffer) {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    // A Vietnamese Windows saves in its own code page, which writes tone marks as combining characters.
    return new TextDecoder("windows-1258").decode(bytes).normalize("NFC");
  }
}

/** Lines that cannot be read are skipped, and counts that cannot be read are 0. */
export function parseMatrixCsv(text: string): MatrixCsvRow[] {
  // Trimming the fields also takes off the byte order mark and the CR of a line end.
  const lines = withoutControlChars(text, " ")
    .split("\n")
    .filter((line) => !isBlank(line));
  const separator = lines[0]?.includes(",") && !lines[0].includes(";") ? "," : ";";
  return lines.flatMap((line) => {
    const fields = line.split(separator);
    if (fields[0]!.trim().normalize("NFC") === HEADER[0]) return [];
    const name = fields.slice(0, -COUNT_FIELDS).join(separator).trim();
    const chuDe = truncateText(name, MAX_TOPIC_LENGTH);
    const cau = fields.slice(-COUNT_FIELDS).map(readCount) as CellCounts;
    return chuDe ? [{ chuDe, cau, ...(chuDe !== name && { isCut: true }) }] : [];
  });
}

const readCount = (field: string) => (/^\d+$/.test(field.trim()) ? Math.min(Number(field), MAX_CELL_COUNT) : 0);

/** A topic that the matrix has, whatever its accents, takes the file's counts; others are added while there is room. */
export function mergeMatrixCsv(matrix: Matrix, parsed: readonly MatrixCsvRow[]) {
  const rows = [...matrix];
  let dropped = 0;
  for (const { chuDe, cau } of parsed) {
    const topic = foldAccents(chuDe.trim());
    const place = rows.findIndex((row) => foldAccents(row.chuDe.trim()) === topic);
    if (place >= 0) rows[place] = { ...rows[place]!, cau };
    else if (rows.length >= MAX_MATRIX_ROWS) dropped += 1;
    else rows.push({ key: newRowKey(rows), chuDe, chuong: null, cau, yccd: [] });
  }
  return { rows, dropped };
}
