/**
 * Printed documents and deck pages load nothing, so they carry their stylesheets, fonts and scripts inside them. These
 * are large: each is put together on its first use and kept. A file that cannot be read fails that call alone.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { FONT_CATALOGUE, type FontFamily } from "#core/teach/fonts.ts";

interface Installation {
  resourcesPath?: string;
  isPackaged: boolean;
}

export function printAssetPaths({ resourcesPath, isPackaged }: Installation) {
  if (isPackaged && resourcesPath) {
    const assets = join(resourcesPath, "exam-assets");
    return {
      documentCss: join(assets, "document.css"),
      typesetter: join(assets, "katex"),
      fontPackages: assets,
      three: join(assets, "three.min.js"),
    };
  }
  const root = join(import.meta.dirname, "../..");
  return {
    documentCss: join(root, "render/document.css"),
    typesetter: join(root, "node_modules/katex/dist"),
    fontPackages: join(root, "node_modules/@fontsource"),
    three: join(root, "node_modules/three/build/three.min.js"),
  };
}

const readText = (path: string) => readFileSync(path, "utf8");

const inlineSource = (fontFile: string) =>
  `src:url(data:font/woff2;base64,${readFileSync(fontFile).toString("base64")}) format("woff2")`;

/** A stylesheet of a family's font package, and which of the files that it names are used. */
interface FontFaces {
  family: FontFamily;
  stylesheet: string;
  files: RegExp;
}

export const DOCUMENT_FACES = ["400.css", "700.css", "400-italic.css"].map(
  (stylesheet): FontFaces => ({
    family: "Noto Serif",
    stylesheet,
    files: /noto-serif-(?:latin|latin-ext|vietnamese|math)-\d+-\w+\.woff2/,
  }),
);

/** A display family sets headings only, and those are bold. */
export const deckFaces = (family: FontFamily) =>
  (FONT_CATALOGUE[family].than ? [400, 700] : [700]).map(
    (weight): FontFaces => ({
      family,
      stylesheet: `${weight}.css`,
      files: new RegExp(String.raw`[\w-]+-(?:latin|vietnamese)-${weight}-normal\.woff2`),
    }),
  );

/** The rules of the faces in their package's folder, each with its file inside it. */
const fontFaceRules = (folder: string, { stylesheet, files }: FontFaces) =>
  readText(join(folder, stylesheet))
    .split("}")
    .flatMap((piece) => {
      const file = files.exec(piece)?.[0];
      if (!file || !piece.includes("@")) return [];
      const rule = piece.slice(piece.lastIndexOf("@"));
      return `${rule.replace(/src:[^;]*/, () => inlineSource(join(folder, "files", file)))}}`;
    });

export interface DeckAssets {
  fontCss: string;
  /** A classic script that defines the global `THREE`. */
  three: string;
  mathCss: string;
}

export function PrintAssets(installation: Installation) {
  const paths = printAssetPaths(installation);
  const fontRules = (faces: FontFaces) =>
    fontFaceRules(join(paths.fontPackages, FONT_CATALOGUE[faces.family].pkg), faces);
  const built: { mathCss?: string; printCss?: string; three?: string } = {};
  const decks = new Map<string, DeckAssets>();

  /** The typesetter's stylesheet with its WOFF2 fonts; the older formats are dropped. */
  function mathCss() {
    built.mathCss ??= readText(join(paths.typesetter, "katex.min.css")).replace(
      /src:url\((fonts\/[\w-]+\.woff2)\)[^;}]*/g,
      (_, file: string) => inlineSource(join(paths.typesetter, file)),
    );
    return built.mathCss;
  }

  return {
    mathCss,

    printCss() {
      built.printCss ??= [mathCss(), ...DOCUMENT_FACES.flatMap(fontRules), readText(paths.documentCss)].join("\n");
      return built.printCss;
    },

    deckAssets(families: readonly FontFamily[]) {
      const sorted = [...new Set(families)].sort((a, b) => a.localeCompare(b));
      const key = sorted.join("|");
      let assets = decks.get(key);
      if (!assets) {
        built.three ??= readText(paths.three);
        assets = {
          fontCss: sorted.flatMap(deckFaces).flatMap(fontRules).join("\n"),
          three: built.three,
          mathCss: mathCss(),
        };
        decks.set(key, assets);
      }
      return assets;
    },
  };
}
export type PrintAssets = ReturnType<typeof PrintAssets>;
