/** The worker's two uses of Tesseract: to recognise a prepared page, and to tell whether a picture holds text at all. */
import { CLASSIFY_SIDE, pictureLooksLikeText } from "#core/picture/classify.ts";
import { type GrayImage, scaleToMaxSide, toPgm } from "#core/picture/gray.ts";
import { preparePageImage } from "#core/picture/prepare.ts";
import type { WorkerResources } from "../messages.ts";
import { readingThresholds } from "../reading-thresholds.ts";
import { decodePicture } from "./decode-picture.ts";
import { ProbeTimeout, startProbeThread } from "./probe.ts";
import { ONE_BLOCK, startTesseract } from "./tesseract.ts";
import { type OcrWord, parseTsv } from "./tsv.ts";

/** Tells whoever waits that the work goes on. */
type Beat = () => void;

/** Small print vanishes in the copy that is judged, so a larger picture is probed once more at this size. */
const LARGE_PROBE_SIDE = 2400;
const SURE_CONFIDENCE = 50;

/** Tesseract finds a letter or two in anything: it takes one longer word, or two that it is sure of. */
export function probeHoldsText(words: OcrWord[]) {
  const letters = ({ text }: OcrWord) => text.match(/[\p{L}\p{N}]/gu)?.length ?? 0;
  const sureWords = words.filter((word) => letters(word) > 0 && word.conf >= SURE_CONFIDENCE);
  return words.some((word) => letters(word) >= 3) || sureWords.length >= 2;
}

/** Probes the judged copy as it is, then straightened and evenly lit, and last the picture in more detail. */
function holdsTextWithProbes(image: GrayImage, copy: GrayImage, probe: (image: GrayImage) => OcrWord[]) {
  const findsText = (picture: GrayImage, side: number) => probeHoldsText(probe(scaleToMaxSide(picture, side)));
  return (
    findsText(copy, CLASSIFY_SIDE) ||
    findsText(preparePageImage(copy, true).image, CLASSIFY_SIDE) ||
    (copy !== image && findsText(image, LARGE_PROBE_SIDE))
  );
}

/** Most of what Tesseract reads into foliage it doubts, and that counts against the rest. */
const soundness = (words: OcrWord[]) =>
  words
    .filter(({ text }) => /\p{L}{3}/u.test(text))
    .reduce((sum, { text, conf }) => sum + (conf - SURE_CONFIDENCE) * text.length, 0);

/** On a page amid the things on a desk Tesseract may see no block of text, and yet read it when told that it is one. */
function recognizePage(read: (segmentation?: string) => string) {
  const tsv = read();
  const words = parseTsv(tsv);
  if (words.map(({ text }) => text).join("").length >= readingThresholds.minCharsPage) return tsv;
  const asOneBlock = read(ONE_BLOCK);
  return soundness(parseTsv(asOneBlock)) > soundness(words) ? asOneBlock : tsv;
}

/** Nothing is loaded or started before it is needed. */
export function OcrEngine(resources: WorkerResources, { probeMs = 8000 } = {}) {
  let recognizer: ReturnType<typeof startTesseract> | undefined;
  let probeThread: ReturnType<typeof startProbeThread> | undefined;
  let closing: Promise<unknown> = Promise.resolve();

  /** Ends the probe thread; the next probe starts another. */
  async function close() {
    const ending = probeThread;
    probeThread = undefined;
    // A thread that did not start has nothing to close.
    closing = Promise.allSettled([closing, ending?.then((thread) => thread.close())]);
    await closing;
  }

  async function holdsText(image: GrayImage, beat: Beat) {
    const copy = scaleToMaxSide(image, CLASSIFY_SIDE);
    if (pictureLooksLikeText(copy)) return true;
    probeThread ??= closing.then(() => startProbeThread(resources, probeMs));
    const used = probeThread;
    try {
      const thread = await used;
      return holdsTextWithProbes(image, copy, (picture) => {
        beat();
        return parseTsv(thread.recognize(toPgm(picture)));
      });
    } catch (error) {
      if (probeThread === used) void close();
      if (error instanceof ProbeTimeout) return true;
      throw error;
    }
  }

  return {
    /** The TSV text of an image file. */
    async recognize(image: Uint8Array, beat: Beat) {
      recognizer ??= startTesseract(resources);
      const used = recognizer;
      try {
        const read = await used;
        return recognizePage((segmentation) => read(image, beat, segmentation));
      } catch (error) {
        // What a failure left in the engine's memory is not known.
        if (recognizer === used) recognizer = undefined;
        throw error;
      }
    },
    /** A picture that takes too long counts as text. */
    holdsText,
    /** The same for a PNG or JPEG file. One that cannot be decoded counts as text. */
    async pictureHoldsText(bytes: Uint8Array, beat: Beat) {
      const image = await decodePicture(bytes);
      return image === undefined || holdsText(image, beat);
    },
    close,
  };
}
export type OcrEngine = ReturnType<typeof OcrEngine>;
