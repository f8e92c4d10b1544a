/** What a deck can take over from a PowerPoint file: its first master's colours, fonts, logo and background. */
import { PRESENTATION_PART, type Relationships } from "#worker/office/package.ts";
import { descendantsNamed, firstChildNamed, intAttribute, type MaybeNode } from "#worker/office/xml.ts";
import type { ZipArchive } from "#worker/office/zip.ts";
import {
  MIB,
  PartTooLarge,
  type ReadBudget,
  readPartXml,
  readZipEntryBounded,
  resolveRelationships,
} from "./bounded-read.ts";
import { imageDataUrl, imageKind } from "./picture.ts";

/** The accents first: the first four stand for the template in the teacher's list. */
const TEMPLATE_COLOUR_ORDER = [1, 2, 3, 4, 5, 6].map((n) => `accent${n}`).concat("dk1", "lt1", "dk2", "lt2");
const COLOUR_ALIASES: Record<string, string> = { bg1: "lt1", tx1: "dk1", bg2: "lt2", tx2: "dk2" };

const MAX_LOGO_BYTES = 2 * MIB;
const MAX_BACKGROUND_BYTES = 4 * MIB;
/** A picture that covers more of the slide is its decoration. */
const MAX_LOGO_SHARE = 0.25;
const DEFAULT_SLIDE_AREA = 12_192_000 * 6_858_000;

/** By name, in `TEMPLATE_COLOUR_ORDER`, as "#rrggbb". */
type SchemeColours = Map<string, string>;

export interface TemplateTheme {
  colours: SchemeColours;
  majorFont: string | null;
  minorFont: string | null;
  /** As it is in the file, not yet cleaned. */
  logo: Uint8Array | null;
  background: { anh: string | null; mau: string | null };
}

/** One pass over a package. */
interface Pass {
  zip: ZipArchive;
  budget: ReadBudget;
}

interface Part {
  root: MaybeNode;
  relationships: Relationships;
}

const readPart = async ({ zip, budget }: Pass, path: string): Promise<Part> => ({
  root: await readPartXml(zip, path, budget),
  relationships: await resolveRelationships(zip, path, budget),
});

const first = (node: MaybeNode, name: string): MaybeNode => descendantsNamed(node, name)[0];

/** The part that the first element of a name points at. */
const linkedPath = ({ root, relationships }: Part, name: string) =>
  relationships.get(first(root, name)?.attrs["r:id"] ?? "")?.path;

function masterPath(zip: ZipArchive, presentation: Part) {
  const listed = linkedPath(presentation, "p:sldMasterId");
  return listed && zip.has(listed) ? listed : "ppt/slideMasters/slideMaster1.xml";
}

const hexColour = (digits = "") => (/^[0-9a-f]{6}$/i.test(digits) ? `#${digits.toLowerCase()}` : null);
const rgbOf = (element: MaybeNode) => firstChildNamed(element, "a:srgbClr")?.attrs.val;

const schemeEntryColour = (entry: MaybeNode) =>
  hexColour(rgbOf(entry) ?? firstChildNamed(entry, "a:sysClr")?.attrs.lastClr);

function schemeColours(scheme: MaybeNode): SchemeColours {
  const colours: SchemeColours = new Map();
  for (const name of TEMPLATE_COLOUR_ORDER) {
    const colour = schemeEntryColour(firstChildNamed(scheme, `a:${name}`));
    if (colour) colours.set(name, colour);
  }
  return colours;
}

function schemeColourOf(element: MaybeNode, colours: SchemeColours) {
  const name = firstChildNamed(element, "a:schemeClr")?.attrs.val ?? "";
  return hexColour(rgbOf(element)) ?? colours.get(COLOUR_ALIASES[name] ?? name) ?? null;
}

/** A name that begins with "+" only refers to another font of the theme. */
function themeFont(theme: MaybeNode, name: string) {
  const font = firstChildNamed(first(theme, name), "a:latin")?.attrs.typeface?.trim();
  return font && !font.startsWith("+") ? font : null;
}

const pictureId = (element: MaybeNode) => first(element, "a:blip")?.attrs["r:embed"];

/** A template does without a picture that is missing or too large. */
async function readPicture({ zip, budget }: Pass, { relationships }: Part, id: string | undefined, limit: number) {
  const link = id ? relationships.get(id) : undefined;
  if (link?.type !== "image") return null;
  return readZipEntryBounded(zip, link.path, limit, budget).catch((error) => {
    if (error instanceof PartTooLarge) return null;
    throw error;
  });
}

const areaOf = (size: MaybeNode) => (intAttribute(size, "cx") ?? 0) * (intAttribute(size, "cy") ?? 0);

async function findMasterLogo(pass: Pass, master: Part, presentation: Part) {
  const slideSize = first(presentation.root, "p:sldSz");
  const slideArea = slideSize ? areaOf(slideSize) : DEFAULT_SLIDE_AREA;
  for (const picture of descendantsNamed(master.root, "p:pic")) {
    const area = areaOf(firstChildNamed(first(picture, "a:xfrm"), "a:ext"));
    if (area <= 0 || area > slideArea * MAX_LOGO_SHARE) continue;
    const bytes = await readPicture(pass, master, pictureId(picture), MAX_LOGO_BYTES);
    if (bytes && imageKind(bytes)) return bytes;
  }
  return null;
}

/** Null when the part says nothing of its background. One that it names and a deck cannot draw is still its answer. */
async function readBackgroundFill(pass: Pass, part: Part, colours: SchemeColours) {
  const background = firstChildNamed(part.root, "p:cSld", "p:bg");
  const properties = firstChildNamed(background, "p:bgPr");
  const id = pictureId(properties);
  if (id) {
    const bytes = await readPicture(pass, part, id, MAX_BACKGROUND_BYTES);
    return { anh: bytes && imageDataUrl(bytes), mau: null };
  }
  if (properties) return { anh: null, mau: schemeColourOf(firstChildNamed(properties, "a:solidFill"), colours) };
  const reference = firstChildNamed(background, "p:bgRef");
  return reference ? { anh: null, mau: schemeColourOf(reference, colours) } : null;
}

async function templateBackground(pass: Pass, master: Part, colours: SchemeColours) {
  const own = await readBackgroundFill(pass, master, colours);
  if (own) return own;
  const layoutPath = linkedPath(master, "p:sldLayoutId");
  const ofLayout = layoutPath ? await readBackgroundFill(pass, await readPart(pass, layoutPath), colours) : null;
  return ofLayout ?? { anh: null, mau: null };
}

/** Null without a master or a single colour. */
export async function readPptxTheme(zip: ZipArchive): Promise<TemplateTheme | null> {
  const pass = { zip, budget: { used: 0 } };
  const presentation = await readPart(pass, PRESENTATION_PART);
  const master = await readPart(pass, masterPath(zip, presentation));
  if (!master.root) return null;
  const themePath = [...master.relationships.values()].find(({ type }) => type === "theme")?.path;
  const theme = await readPartXml(zip, themePath ?? "ppt/theme/theme1.xml", pass.budget);
  const colours = schemeColours(first(theme, "a:clrScheme"));
  if (colours.size === 0) return null;
  return {
    colours,
    majorFont: themeFont(theme, "a:majorFont"),
    minorFont: themeFont(theme, "a:minorFont"),
    logo: await findMasterLogo(pass, master, presentation),
    background: await templateBackground(pass, master, colours),
  };
}
