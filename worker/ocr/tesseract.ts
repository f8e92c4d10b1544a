/** Tesseract, compiled to WebAssembly, with its Vietnamese data. It works on the calling thread and blocks it. */
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { gunzipSync } from "node:zlib";
import type { WorkerResources } from "../messages.ts";

/** As much of the engine's module as is used; the package brings no types. */
type LoadTesseract = (options: {
  wasmBinary: Uint8Array;
  print(): void;
  printErr(): void;
  TesseractProgress(): void;
}) => Promise<{
  FS: { writeFile(path: string, bytes: Uint8Array): void };
  TessBaseAPI: new () => {
    Init(dataPath: string, language: string, engineMode: number): number;
    SetVariable(name: string, value: string): boolean;
    /** Loads the file "/input". */
    SetImageFile(): number;
    Recognize(monitor: null): number;
    GetTSVText(page: number): string;
    Clear(): void;
  };
}>;

const LSTM_ENGINE = 1;
const AUTOMATIC_SEGMENTATION = "3";
export const ONE_BLOCK = "6";
const BEAT_INTERVAL_MS = 500;

const ignore = () => {};

/** Answers a function from an image file to its TSV text, which calls `beat` now and then while it works. */
export async function startTesseract({ tesseractCore, tesseractWasm, vieData }: WorkerResources) {
  let onProgress = ignore;
  const load: LoadTesseract = createRequire(import.meta.url)(tesseractCore);
  const { FS, TessBaseAPI } = await load({
    wasmBinary: await readFile(tesseractWasm),
    print: ignore,
    printErr: ignore,
    TesseractProgress: () => onProgress(),
  });
  FS.writeFile("/vie.traineddata", gunzipSync(await readFile(vieData)));
  const api = new TessBaseAPI();
  if (api.Init("/", "vie", LSTM_ENGINE) !== 0) throw new Error("Tesseract could not load vie");

  return (image: Uint8Array, beat = ignore, segmentation = AUTOMATIC_SEGMENTATION) => {
    let lastBeat = performance.now();
    onProgress = () => {
      if (performance.now() - lastBeat < BEAT_INTERVAL_MS) return;
      lastBeat = performance.now();
      beat();
    };
    try {
      FS.writeFile("/input", image);
      if (api.SetImageFile() !== 0) throw new Error("Tesseract could not decode the image");
      api.SetVariable("tessedit_pageseg_mode", segmentation);
      api.Recognize(null);
      return api.GetTSVText(0);
    } finally {
      onProgress = ignore;
      api.Clear();
    }
  };
}
