/** From the file that the teacher chose to the look that is kept of it. The file itself is never opened again. */
import { readFile, stat } from "node:fs/promises";
import { parse } from "node:path";
import { CodedError } from "#core/base/coded-error.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { DOCUMENT_SIZE_CAPS } from "#core/documents/vocabulary.ts";
import type { DeckTemplateLook } from "#core/teach/deck-template.ts";
import { DOCUMENT_PART, openOfficePackage, PRESENTATION_PART, relationshipsPath } from "#worker/office/package.ts";
import { openZip } from "#worker/office/zip.ts";
import type { ShellServices } from "../../host/shell-services.ts";
import { MAX_XML_BYTES, MIB, readZipEntryBounded } from "./bounded-read.ts";
import { readPptxTheme, type TemplateTheme } from "./theme.ts";

type Pictures = Pick<ShellServices, "normalizeLogo" | "meanLuminance">;

const MAX_FILE_BYTES = DOCUMENT_SIZE_CAPS.k12;
const MAX_NAME = 80;
const MAX_FONT_NAME = 60;
const DARK_BELOW = 0.5;

function templateName(path: string) {
  // Only the last extension goes, and each run of control characters, white space and long dashes
  // becomes one space: "Trường — tôi.2026.potx" gives "Trường tôi.2026".
  const words = parse(path)
    .name.normalize("NFC")
    .replace(/[\p{Cc}\s—]+/gu, " ");
  // The second trim removes a space that the cut may leave at the end. A name with nothing left
  // gets the fallback.
  return truncateText(words.trim(), MAX_NAME).trim() || "Mẫu PowerPoint";
}

async function readTheme(bytes: Uint8Array) {
  // Opening a package parses these parts whole, so their size is proved first.
  const [archive, budget] = [await openZip(bytes), { used: 0 }];
  for (const part of [DOCUMENT_PART, PRESENTATION_PART, relationshipsPath(PRESENTATION_PART)]) {
    // The bytes are thrown away; the call matters because it throws when a part is too large. A
    // part that is absent passes here. All three reads draw on one budget.
    await readZipEntryBounded(archive, part, MAX_XML_BYTES, budget);
  }
  const { zip, kind } = await openOfficePackage(bytes);
  return kind === "pptx" ? readPptxTheme(zip) : null;
}

/**
 * Adds the darkness of a background picture, decoded from the part of its data URL behind the
 * comma. Without a picture or a luminance the background is returned unchanged, and
 * hasDarkBackground can then judge by the plain colour.
 */
async function measuredBackground(background: TemplateTheme["background"], { meanLuminance }: Pictures) {
  const coded = background.anh?.split(",")[1];
  const luminance = coded ? await meanLuminance(Buffer.from(coded, "base64")) : null;
  return luminance === null ? background : { ...background, toi: luminance < DARK_BELOW };
}

/**
 * Takes the first choice that is neither null nor empty. Headings and body text pass their fonts
 * in opposite order, so a theme that names only one font uses it for both.
 */
const fontName = (...choices: (string | null)[]) =>
  truncateText(choices.find(Boolean) ?? "Be Vietnam Pro", MAX_FONT_NAME);

export async function readTemplateFile(path: string, pictures: Pictures): Promise<DeckTemplateLook> {
  // Whatever is wrong with a file, the teacher can do the same about it: choose another.
  const nothing = () => null;
  // A file that cannot be examined counts as size 0; reading it then fails and leads to the error
  // for a missing theme.
  const size = (await stat(path).catch(nothing))?.size ?? 0;
  // Checked before reading, so an oversized file is not loaded into memory.
  if (size > MAX_FILE_BYTES) throw new CodedError("DOCUMENT_TOO_LARGE", { count: MAX_FILE_BYTES / MIB });
  const theme = await readFile(path).then(readTheme).catch(nothing);
  if (!theme) throw new CodedError("DECK_PPTX_NO_THEME");

  const { colours, majorFont, minorFont, logo, background } = theme;
  // The logo is optional: if normalizing it fails, the template is kept with a null logo instead
  // of being refused.
  return {
    ten: templateName(path),
    mau: [...colours.values()],
    phong: { tieuDe: fontName(majorFont, minorFont), than: fontName(minorFont, majorFont) },
    logo: logo && (await pictures.normalizeLogo(logo).catch(nothing)),
    nen: await measuredBackground(background, pictures),
  };
}
