/** The thread in which one Word or Excel file is written. It answers with the bytes and ends. */
import { parentPort, workerData } from "node:worker_threads";
import type { DocxInput } from "./docx/writer.ts";

export type OfficeJob = { docx: DocxInput } | { xlsx: string };

const job: OfficeJob = workerData;

parentPort?.postMessage(
  "docx" in job
    ? await (await import("./docx/writer.ts")).DocxWriter(job.docx)
    : (await import("./xlsx/workbook.ts")).packWorkbook(job.xlsx),
);
