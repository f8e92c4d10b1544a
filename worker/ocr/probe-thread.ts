/** The script of the thread that `probe.ts` starts: it answers each image with its TSV text, or with null. */
import { parentPort, workerData } from "node:worker_threads";
import type { ProbeThreadData } from "./probe.ts";
import { startTesseract } from "./tesseract.ts";

const { resources, port, answered } = workerData as ProbeThreadData;
const recognize = await startTesseract(resources);

port.on("message", (image: Uint8Array) => {
  try {
    port.postMessage(recognize(image));
  } catch {
    port.postMessage(null);
  }
  Atomics.store(answered, 0, 1);
  Atomics.notify(answered, 0);
});
parentPort?.postMessage("ready");
