/** Where the files lie that text recognition and the PDF renderer load. Nothing is ever downloaded. */
import { readdir, readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join, sep } from "node:path";
import type { WorkerResources } from "#worker/messages.ts";

export interface DocumentResources extends WorkerResources {
  /** Folders; each ends in a separator. */
  pdfRendererWasm: string;
  pdfRendererFonts: string;
  /** Character maps, without which text in Chinese, Japanese or Korean may be drawn blank. */
  pdfRendererCMaps: string;
}

const TESSERACT_BUILD = "tesseract-core-simd-lstm";

const packageFolder = (name: string) => dirname(createRequire(import.meta.url).resolve(`${name}/package.json`));

/** Those of an installed build lie in its resources, those of a development run in their packages. */
export function resolveDocumentResources(build: { isPackaged: boolean; resourcesPath?: string }): DocumentResources {
  const folder = (resource: string, packageName: string, inPackage = "") =>
    build.isPackaged && build.resourcesPath
      ? join(build.resourcesPath, resource)
      : join(packageFolder(packageName), inPackage);
  const engine = folder("tesseract", "tesseract.js-core");
  const renderer = folder("pdfjs", "pdfjs-dist");
  return {
    tesseractCore: join(engine, `${TESSERACT_BUILD}.js`),
    tesseractWasm: join(engine, `${TESSERACT_BUILD}.wasm`),
    vieData: join(folder("tesseract", "@tesseract.js-data/vie", "4.0.0_best_int"), "vie.traineddata.gz"),
    pdfRendererWasm: join(renderer, "wasm", sep),
    pdfRendererFonts: join(renderer, "standard_fonts", sep),
    pdfRendererCMaps: join(renderer, "cmaps", sep),
  };
}

export type PageWindowAsset = readonly [name: string, bytes: Uint8Array];

/** Those that Windows and Unicode fonts use. All 168 would make every opening of the window half as long again. */
const COMMON_CMAPS =
  /^(Adobe-\w+-UCS2|Uni(JIS|GB|CNS|KS)-(UCS2|UTF16)-[HV]|(90ms-RKSJ|GBK?-EUC|ETen(ms)?-B5|KSCms-UHC)-[HV])\./;

/** What the page window must be given, since it can open no file itself. */
export async function pageWindowAssets({ pdfRendererWasm, pdfRendererFonts, pdfRendererCMaps }: DocumentResources) {
  async function read(kind: string, folder: string, wanted: RegExp) {
    const names = (await readdir(folder)).filter((name) => wanted.test(name)).sort();
    return Promise.all(
      names.map(async (name): Promise<PageWindowAsset> => [`${kind}/${name}`, await readFile(folder + name)]),
    );
  }
  return [
    ...(await read("wasmUrl", pdfRendererWasm, /^(jbig2|openjpeg)\.wasm$/)),
    ...(await read("standardFontDataUrl", pdfRendererFonts, /\.(pfb|ttf)$/)),
    ...(await read("cMapUrl", pdfRendererCMaps, COMMON_CMAPS)),
  ];
}
