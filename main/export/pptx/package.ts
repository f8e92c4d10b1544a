/**
 * A deck as a PowerPoint file (ECMA-376, PresentationML). Each slide is a photograph of the deck page, so formulas and
 * figures look as they did, with editable text boxes on it and the speaker's notes behind it.
 */
import { promisify } from "node:util";
import { type AsyncZippable, strToU8, zip } from "fflate";
import type { SlideTextBox } from "../../host/slide-text-box.ts";
import { escapeXml, XML_DECLARATION } from "../xml.ts";
import { DRAWING_NAMESPACE, presentationPart, SCHEMAS, SLIDE_SIZE } from "./markup.ts";
import {
  NOTES_MASTER,
  NOTES_SIZE,
  PPTX_DEFAULT_FONTS,
  PPTX_THEME_COLOURS,
  type PptxFonts,
  pptxNotesSlide,
  pptxTheme,
  SLIDE_LAYOUT,
  SLIDE_MASTER,
} from "./masters.ts";
import { pptxSlide } from "./slide.ts";

/**
 * Slide n takes the entry n - 1 of `images`, `notes` and `texts`. checkInput holds the first two
 * to the same length; a slide that `texts` does not reach gets no boxes.
 */
export interface PptxInput {
  /** One PNG a slide. */
  images: Uint8Array[];
  /**
   * One a slide, where an empty string makes a blank notes page.
   */
  notes: string[];
  /** Without them the deck has no editable text, and no transitions. */
  texts?: SlideTextBox[][];
  title: string;
  /** The pictures carry the draft mark. */
  draft: boolean;
  /**
   * The fonts of the slides' theme, or null for PPTX_DEFAULT_FONTS. The runs in the text boxes
   * name their own fonts.
   */
  phong: PptxFonts | null;
}

/** A part knows its own content type and relationships, so the package cannot list one that it lacks. */
interface Part {
  /**
   * From the root of the package and without a leading slash, which pptxContentTypes adds.
   */
  path: string;
  /**
   * A string is XML without its declaration, which deckToPptx puts in front; bytes are stored as
   * they are.
   */
  content: string | Uint8Array;
  /** None where the extension tells it. */
  type?: string;
  /** They get the ids rId1, rId2 and so on. */
  links?: Link[];
}
type Link = [type: string, target: string];

/**
 * The eight bytes with which every PNG begins.
 */
const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];

const contentType = (name: string) => `application/vnd.openxmlformats-${name}+xml`;
const presentationType = (name: string) => contentType(`officedocument.presentationml.${name}`);
const THEME_TYPE = contentType("officedocument.theme");

/**
 * The order is binding: `presentation` writes rId1 for the slide master and rId2 for the notes
 * master, and numbers the slides after the last entry. With six entries slide 1 is rId7.
 */
const PRESENTATION_LINKS: Link[] = [
  ["slideMaster", "slideMasters/slideMaster1.xml"],
  ["notesMaster", "notesMasters/notesMaster1.xml"],
  ["presProps", "presProps.xml"],
  ["viewProps", "viewProps.xml"],
  ["theme", "theme/theme1.xml"],
  ["tableStyles", "tableStyles.xml"],
];

const PACKAGE_LINKS: Link[] = [
  ["officeDocument", "ppt/presentation.xml"],
  ["core-properties", "docProps/core.xml"],
  ["extended-properties", "docProps/app.xml"],
];

const propertyParts = (title: string, count: number): Part[] => [
  {
    path: "docProps/core.xml",
    type: contentType("package.core-properties"),
    content:
      `<cp:coreProperties xmlns:cp="${SCHEMAS}/package/2006/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/">` +
      `<dc:title>${escapeXml(title)}</dc:title></cp:coreProperties>`,
  },
  {
    path: "docProps/app.xml",
    type: contentType("officedocument.extended-properties"),
    content:
      `<Properties xmlns="${SCHEMAS}/officeDocument/2006/extended-properties"><Application>Lessora</Application>` +
      `<PresentationFormat>Widescreen</PresentationFormat><Slides>${count}</Slides><Notes>${count}</Notes></Properties>`,
  },
];

/**
 * The format wants slide ids of 256 or more, so slide 1 gets 256 and slide 2 gets 257. The
 * relationship ids agree with `links` below only because the slides follow PRESENTATION_LINKS
 * there in the same order.
 */
function presentation(numbers: number[]): Part {
  const slides = numbers.map((n) => `<p:sldId id="${255 + n}" r:id="rId${PRESENTATION_LINKS.length + n}"/>`);
  // The schema fixes the order of these elements: masters, notes masters, slides, slide size,
  // notes size.
  const content =
    '<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>' +
    `<p:notesMasterIdLst><p:notesMasterId r:id="rId2"/></p:notesMasterIdLst><p:sldIdLst>${slides.join("")}</p:sldIdLst>` +
    `<p:sldSz cx="${SLIDE_SIZE.cx}" cy="${SLIDE_SIZE.cy}"/><p:notesSz cx="${NOTES_SIZE.cx}" cy="${NOTES_SIZE.cy}"/>`;
  return {
    path: "ppt/presentation.xml",
    type: presentationType("presentation.main"),
    content: presentationPart("presentation", content, ' saveSubsetFonts="1"'),
    links: [...PRESENTATION_LINKS, ...numbers.map((n): Link => ["slide", `slides/slide${n}.xml`])],
  };
}

const NORMAL_VIEW =
  '<p:normalViewPr><p:restoredLeft sz="15620"/><p:restoredTop sz="94660"/></p:normalViewPr>' +
  '<p:gridSpacing cx="76200" cy="76200"/>';

/**
 * Slides and the slide master lie in sibling folders under ppt, so the same relative target is
 * right for both.
 */
const LAYOUT_LINK: Link = ["slideLayout", "../slideLayouts/slideLayout1.xml"];

/**
 * The parts that do not depend on the number of slides. Each master links to a theme part of its
 * own, which is why there are two, and the chosen fonts reach only the first. The layout must stay
 * the slide master's first link, as SLIDE_MASTER refers to it as rId1.
 */
const sharedParts = (fonts: PptxFonts): Part[] => [
  { path: "ppt/presProps.xml", type: presentationType("presProps"), content: presentationPart("presentationPr", "") },
  { path: "ppt/viewProps.xml", type: presentationType("viewProps"), content: presentationPart("viewPr", NORMAL_VIEW) },
  {
    path: "ppt/tableStyles.xml",
    type: presentationType("tableStyles"),
    content: `<a:tblStyleLst xmlns:a="${DRAWING_NAMESPACE}" def="{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"/>`,
  },
  { path: "ppt/theme/theme1.xml", type: THEME_TYPE, content: pptxTheme("Lessora", PPTX_THEME_COLOURS, fonts) },
  {
    path: "ppt/theme/theme2.xml",
    type: THEME_TYPE,
    content: pptxTheme("Lessora Notes", PPTX_THEME_COLOURS, PPTX_DEFAULT_FONTS),
  },
  {
    path: "ppt/slideMasters/slideMaster1.xml",
    type: presentationType("slideMaster"),
    content: SLIDE_MASTER,
    links: [LAYOUT_LINK, ["theme", "../theme/theme1.xml"]],
  },
  {
    path: "ppt/slideLayouts/slideLayout1.xml",
    type: presentationType("slideLayout"),
    content: SLIDE_LAYOUT,
    links: [["slideMaster", "../slideMasters/slideMaster1.xml"]],
  },
  {
    path: "ppt/notesMasters/notesMaster1.xml",
    type: presentationType("notesMaster"),
    content: NOTES_MASTER,
    links: [["theme", "../theme/theme2.xml"]],
  },
];

/**
 * The image must stay the first link, because pptxSlide embeds rId1. Whether `texts` was given at
 * all decides on the transition, so a slide without boxes still fades in a deck that has texts. A
 * slide and its notes page link to each other.
 */
const slideParts = ({ images, notes, texts, draft }: PptxInput, n: number): Part[] => [
  {
    path: `ppt/slides/slide${n}.xml`,
    type: presentationType("slide"),
    content: pptxSlide(n, draft, texts?.[n - 1] ?? [], texts !== undefined),
    links: [["image", `../media/image${n}.png`], LAYOUT_LINK, ["notesSlide", `../notesSlides/notesSlide${n}.xml`]],
  },
  {
    path: `ppt/notesSlides/notesSlide${n}.xml`,
    type: presentationType("notesSlide"),
    content: pptxNotesSlide(notes[n - 1]!),
    links: [
      ["notesMaster", "../notesMasters/notesMaster1.xml"],
      ["slide", `../slides/slide${n}.xml`],
    ],
  },
  { path: `ppt/media/image${n}.png`, content: images[n - 1]! },
];

/**
 * Parts with a type get an override by name. Images have none and fall under the default for png,
 * as the relationship parts, which are not in `parts`, fall under the one for rels.
 */
function pptxContentTypes(parts: Part[]) {
  const defaults = { rels: contentType("package.relationships"), xml: "application/xml", png: "image/png" };
  const entries = [
    ...Object.entries(defaults).map(([extension, type]) => `<Default Extension="${extension}" ContentType="${type}"/>`),
    ...parts.map(({ path, type }) => (type ? `<Override PartName="/${path}" ContentType="${type}"/>` : "")),
  ];
  return `<Types xmlns="${SCHEMAS}/package/2006/content-types">${entries.join("")}</Types>`;
}

/** Of the part at `path`, or with an empty path of the package. */
function relationshipsPart(path: string, links: Link[]): Part {
  // An id is the place in the list, counted from 1, so moving a link changes the id by which the
  // XML must refer to it.
  const entries = links.map(([type, target], index) => {
    // The core properties belong to the packaging standard and not to the office formats, so their
    // relationship type has another base.
    const family =
      type === "core-properties" ? "package/2006/relationships/metadata" : "officeDocument/2006/relationships";
    return `<Relationship Id="rId${index + 1}" Type="${SCHEMAS}/${family}/${type}" Target="${target}"/>`;
  });
  // Only what follows the last slash is replaced: ppt/slides/slide1.xml gives
  // ppt/slides/_rels/slide1.xml.rels, and an empty path gives _rels/.rels, which is where the
  // package's own links belong.
  return {
    path: path.replace(/[^/]*$/, (name) => `_rels/${name}.rels`),
    content: `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${entries.join("")}</Relationships>`,
  };
}

/**
 * Runs before any part is built, as slideParts reads an image and a note for every number without
 * a check. An image shorter than the signature is refused too, since a missing byte equals none of
 * the eight.
 */
function checkInput({ images, notes }: PptxInput) {
  if (images.length !== notes.length) throw new Error(`deckToPptx: ${images.length} images for ${notes.length} notes`);
  if (images.length === 0) throw new Error("deckToPptx: a deck needs at least one slide");
  const wrong = images.findIndex((image) => PNG_SIGNATURE.some((byte, at) => image[at] !== byte));
  if (wrong >= 0) throw new Error(`deckToPptx: the image of slide ${wrong + 1} is not a PNG`);
}

/**
 * The check runs inside the async function, so a refused input rejects the promise and does not
 * throw at the call.
 */
export async function deckToPptx(input: PptxInput): Promise<Uint8Array> {
  checkInput(input);
  // Slides count from 1 in file names, ids and messages.
  const numbers = input.images.map((_, index) => index + 1);
  const parts = [
    ...propertyParts(input.title, numbers.length),
    presentation(numbers),
    ...sharedParts(input.phong ?? PPTX_DEFAULT_FONTS),
    ...numbers.flatMap((n) => slideParts(input, n)),
  ];
  const files: AsyncZippable = {};
  // The content types are made from the list before relationship parts join it. Each part with
  // links is followed by its relationships, so the two cannot drift apart.
  for (const { path, content } of [
    { path: "[Content_Types].xml", content: pptxContentTypes(parts) },
    relationshipsPart("", PACKAGE_LINKS),
    ...parts.flatMap((part) => (part.links ? [part, relationshipsPart(part.path, part.links)] : part)),
  ]) {
    // A PNG does not shrink further.
    files[path] = typeof content === "string" ? strToU8(XML_DECLARATION + content) : [content, { level: 0 }];
  }
  return promisify<AsyncZippable, Uint8Array>(zip)(files);
}
