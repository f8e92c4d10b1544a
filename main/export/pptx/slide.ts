/** A slide: its photograph over the whole frame, and on it the texts that the photograph no longer shows. */
import { DRAFT_MARK } from "#render/markup.ts";
import type { SlideTextBox } from "../../host/slide-text-box.ts";
import { escapeXml } from "../xml.ts";
import { COLOURS_OF_MASTER, emu, presentationPart, rectangle, SLIDE_SIZE, shapeTree, typeface } from "./markup.ts";

type Run = SlideTextBox["runs"][number];

/** In hundredths of a point, within what the format allows. */
const points = (px: number, most: number) => Math.max(100, Math.min(most, Math.round(px * 75)));
/**
 * A px is 0.75 points, hence the factor 75: 16 px gives 1200. A size of 0.5 px gives 38 and is
 * raised to 100, and 6000 px gives 450000 and is cut to 400000.
 */
const fontSize = (px: number) => points(px, 400_000);
const lineSpacing = (px: number) => points(px, 158_400);

const DEFAULT_PX = 16;
/** In thousandths of a per cent of the font size. */
const BASELINES = { sup: 30_000, sub: -25_000 };
/** The ids 1 and 2 are the tree's and the picture's. */
const FIRST_BOX_ID = 3;

/**
 * Anything but six upper-case hex digits turns black, lower case included, so no other text can
 * get into the attribute.
 */
const colour = (hex: string) => `<a:srgbClr val="${/^[0-9A-F]{6}$/.test(hex) ? hex : "000000"}"/>`;
const fill = (hex: string) => `<a:solidFill>${colour(hex)}</a:solidFill>`;

/**
 * The schema fixes the order inside rPr: fill, highlight, underline fill, then the fonts. Marks
 * that are not set are falsy and are filtered out before joining.
 */
function pptxTextRun({ t, px, b, i, underline, strike, highlight, shift, color, font }: Run) {
  const marks = [
    b && ' b="1"',
    i && ' i="1"',
    underline && ` u="${underline.style}"`,
    strike && ' strike="sngStrike"',
    shift && ` baseline="${BASELINES[shift]}"`,
  ];
  // An underline without a fill of its own follows the text, so one is written only for another
  // colour.
  const lineFill = underline && underline.color !== color ? `<a:uFill>${fill(underline.color)}</a:uFill>` : "";
  const ground = highlight ? `<a:highlight>${colour(highlight)}</a:highlight>` : "";
  return (
    `<a:r><a:rPr lang="vi-VN" sz="${fontSize(px)}"${marks.filter(Boolean).join("")} dirty="0">` +
    `${fill(color)}${ground}${lineFill}${typeface("latin", font)}${typeface("cs", font)}</a:rPr><a:t>${escapeXml(t)}</a:t></a:r>`
  );
}

/**
 * A run with `br` ends the paragraph and its own text is dropped. Text, break, text, break gives
 * three paragraphs, the last one empty. No runs at all still give one, which a text body needs.
 */
function paragraphsOf(runs: Run[]) {
  const paragraphs: Run[][] = [[]];
  for (const run of runs) {
    if (run.br) paragraphs.push([]);
    else if (run.t !== "") paragraphs.at(-1)!.push(run);
  }
  return paragraphs;
}

function pptxTextBox({ x, y, w, h, indent, lh, align, nowrap, runs }: SlideTextBox, id: number) {
  const spacing =
    `<a:lnSpc><a:spcPts val="${lineSpacing(lh)}"/></a:lnSpc>` +
    '<a:spcBef><a:spcPts val="0"/></a:spcBef><a:spcAft><a:spcPts val="0"/></a:spcAft>';
  const paragraphs = paragraphsOf(runs).map((paragraph, index) => {
    const firstLine = index === 0 && indent > 0 ? ` indent="${emu(indent)}"` : "";
    // The end mark sets the height of an empty line. It takes the size of the paragraph's first
    // run, else of the box's first run that is no break, else 16 px.
    const endSize = fontSize((paragraph[0] ?? runs.find(({ br }) => !br))?.px ?? DEFAULT_PX);
    return (
      `<a:p><a:pPr marL="0"${firstLine} algn="${align}">${spacing}<a:buNone/></a:pPr>` +
      `${paragraph.map(pptxTextRun).join("")}<a:endParaRPr lang="vi-VN" sz="${endSize}" dirty="0"/></a:p>`
    );
  });
  // The insets are zero, so the text starts at the very edge of the measured box. A negative
  // position becomes 0 in emu.
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Chữ ${id - FIRST_BOX_ID + 1}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>` +
    rectangle({ x: emu(x), y: emu(y), cx: emu(w), cy: emu(h) }, "<a:noFill/>") +
    `<p:txBody><a:bodyPr wrap="${nowrap ? "none" : "square"}" lIns="0" tIns="0" rIns="0" bIns="0" rtlCol="0" anchor="t">` +
    `<a:noAutofit/></a:bodyPr><a:lstStyle/>${paragraphs.join("")}</p:txBody></p:sp>`
  );
}

/** `number` counts from 1. The picture is the slide's first relationship. */
export function pptxSlide(number: number, draft: boolean, boxes: SlideTextBox[], transition: boolean) {
  const name = `Slide ${number}`;
  const picture =
    `<p:pic><p:nvPicPr><p:cNvPr id="2" name="${name}" descr="${draft ? `${name} · ${DRAFT_MARK}` : name}"/>` +
    '<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>' +
    '<p:blipFill><a:blip r:embed="rId1"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>' +
    `${rectangle({ x: 0, y: 0, ...SLIDE_SIZE })}</p:pic>`;
  // Ids follow the order of the boxes from 3, so they stay unique on the slide.
  const texts = boxes.map((box, index) => pptxTextBox(box, FIRST_BOX_ID + index)).join("");
  const fade = transition ? '<p:transition spd="med"><p:fade/></p:transition>' : "";
  // Later shapes lie on top, so the picture has to come before the texts. The transition must
  // follow the colour map.
  return presentationPart("sld", `<p:cSld>${shapeTree(picture + texts)}</p:cSld>${COLOURS_OF_MASTER}${fade}`);
}
