/** What the readers of Word and PowerPoint files share: blocks, diagrams, and the stand-ins for what cannot be read. */
import type { ReadBlock, ReadOptions } from "../read-page.ts";
import { readPackageXmlIfPresent } from "./package.ts";
import { childrenNamed, descendantsNamed, firstChildNamed, textsNamed } from "./xml.ts";
import type { ZipArchive } from "./zip.ts";

/** A block that carries one of these is marked unread. */
export const PLACEHOLDERS = {
  formula: "[Công thức]",
  object: "[Đối tượng nhúng]",
  chart: "[Biểu đồ]",
  diagram: "[Sơ đồ]",
  picture: "[Ảnh có chữ]",
};

export const withCaption = (placeholder: string, caption: string) => `${placeholder} ${caption}`.trim();

/** Office describes a picture by the place that its file came from, or in words that it guessed. */
const BY_PROGRAM =
  /^(?:[a-z]:[\\/]|\\\\|(?:https?|file):\S+$|\S+\.(?:png|jpe?g|gif|bmp)$)|automatically generated|AI-generated/i;

/** The first of a picture's descriptions that somebody wrote. */
export const descriptionOf = (...texts: (string | undefined)[]) =>
  texts.map((text) => text?.trim()).find((text) => text && !BY_PROGRAM.test(text)) ?? "";

/** Whether an embedded object belongs to an equation editor. */
export const isEquationProgram = (programId = "") => /equation|mathtype|dsmt/i.test(programId);

export const blockOf = (type: ReadBlock["type"], text: string, fields: Partial<ReadBlock> = {}): ReadBlock => ({
  type,
  text,
  font: "",
  cells: null,
  bbox: null,
  docxPath: null,
  sizeRatio: null,
  bold: false,
  headingLevel: null,
  ...fields,
});

export interface StyledText {
  text: string;
  font: string;
  bold: boolean;
}

/** A paragraph has the font of its longest run, and is bold when all its runs are. */
export function lookOfRuns(runs: StyledText[]) {
  const longest = runs.reduce((best, run) => (run.text.length > best.text.length ? run : best), { text: "", font: "" });
  return { font: longest.font, bold: runs.length > 0 && runs.every(({ bold }) => bold) };
}

/** The text of each box of a SmartArt diagram. */
export async function readDiagramTexts(zip: ZipArchive, path: string) {
  return descendantsNamed((await readPackageXmlIfPresent(zip, path)) ?? undefined, "dgm:pt")
    .filter(({ attrs: { type = "node" } }) => type === "node" || type === "asst")
    .map((point) =>
      childrenNamed(firstChildNamed(point, "dgm:t"), "a:p")
        .map((paragraph) => textsNamed(paragraph, "a:t").trim())
        .filter(Boolean)
        .join("\n"),
    )
    .filter(Boolean);
}

/** Answers whether a picture of the package holds text, and asks the OCR engine once for each. Every doubt is a yes. */
export function PictureProbe(zip: ZipArchive, { pictureHoldsText, skip = [], onStart }: ReadOptions) {
  const answers = new Map<string, boolean>();
  return async function probePictureText(path: string, unit: number) {
    if (!pictureHoldsText || !zip.has(path) || skip.includes(unit) || !/\.(png|jpe?g)$/i.test(path)) return true;
    const beat = () => onStart?.(unit);
    const ask = async () => {
      beat();
      const bytes = await zip.read(path);
      beat();
      return pictureHoldsText(bytes, beat);
    };
    if (!answers.has(path)) answers.set(path, await ask().catch(() => true));
    return answers.get(path)!;
  };
}
export type PictureProbe = ReturnType<typeof PictureProbe>;
