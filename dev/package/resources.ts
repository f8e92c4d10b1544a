/** The files that the application reads besides its code. Each goes where the module that reads it says it will look. */
import { cp } from "node:fs/promises";
import { dirname, join } from "node:path";
import { FONT_CATALOGUE, FONT_FAMILIES } from "#core/teach/fonts.ts";
import { resolveDocumentResources } from "#main/documents/engine/resources.ts";
import { DOCUMENT_FACES, deckFaces, printAssetPaths } from "#main/export/print-assets.ts";
import { BUILDS } from "../prepare.ts";
import { copyFiles, root } from "./tools.ts";

/** Stylesheets name each font in older formats too, which no browser that we start would ask for. */
const NO_OLD_FONT = /(?<!\.woff|\.ttf)$/;

/** Folders of this project: from where, to where in the resources, and which of their files. */
const FOLDERS: [from: string, to: string, files: RegExp][] = [
  ["data/migrations", "migrations", /\.sql$/],
  ["core/standards", "standards", /\.json$/],
  ["main/prompts", "prompts", /\.md$/],
  ...BUILDS.map(({ result }): [string, string, RegExp] => [dirname(result), dirname(result), NO_OLD_FONT]),
];

async function copyPrintAssets(resourcesPath: string) {
  const from = printAssetPaths({ isPackaged: false });
  const to = printAssetPaths({ isPackaged: true, resourcesPath });
  await cp(from.documentCss, to.documentCss);
  await cp(from.three, to.three);
  await copyFiles(from.typesetter, to.typesetter, /^katex\.min\.css$|\.woff2$/);
  for (const { family, stylesheet, files } of [...DOCUMENT_FACES, ...FONT_FAMILIES.flatMap(deckFaces)]) {
    const { pkg } = FONT_CATALOGUE[family];
    await cp(join(from.fontPackages, pkg, stylesheet), join(to.fontPackages, pkg, stylesheet));
    await copyFiles(join(from.fontPackages, pkg), join(to.fontPackages, pkg), files);
  }
}

async function copyDocumentResources(resourcesPath: string) {
  const from = resolveDocumentResources({ isPackaged: false });
  const to = resolveDocumentResources({ isPackaged: true, resourcesPath });
  for (const file of ["tesseractCore", "tesseractWasm", "vieData"] as const) await cp(from[file], to[file]);
  await copyFiles(from.pdfRendererWasm, to.pdfRendererWasm, /^(jbig2|openjpeg)\.wasm$/);
  await copyFiles(from.pdfRendererFonts, to.pdfRendererFonts, /\.(pfb|ttf)$/);
  await copyFiles(from.pdfRendererCMaps, to.pdfRendererCMaps, /\.bcmap$/);
}

export async function copyResources(resourcesPath: string) {
  for (const [from, to, files] of FOLDERS) await copyFiles(join(root, from), join(resourcesPath, to), files);
  await copyPrintAssets(resourcesPath);
  await copyDocumentResources(resourcesPath);
}
