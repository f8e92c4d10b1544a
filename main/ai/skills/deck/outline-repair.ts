/**
 * Puts a kit outline right before its contract judges it. The outline is a deck's first and dearest call: a radius of 12
 * or a fifth interactive slide is no reason to lose it. What cannot be settled here, the output check refuses.
 */
import { isRecord } from "#core/base/values.ts";
import { DeckStyle } from "#core/teach/deck-look.ts";
import { resolveFont } from "#core/teach/fonts.ts";
import { SLIDE_BACKGROUNDS, SLIDE_KINDS, SLIDE_LAYOUTS, type SlideLayout } from "#core/teach/slide.ts";
import { cutField, ifList, ifText, oneOf, onlyFields, someFields } from "../field-repairs.ts";
import { repairDeckCss } from "./css.ts";
import { ACCENT_SLIDES_MAX, INTERACTIVE_LAYOUTS, INTERACTIVE_SLIDES, MORPHING_SLIDES_MAX } from "./layouts.ts";
import { COLOUR_ROLES } from "./look-lines.ts";

const normalizeHexColour = ifText((text) => {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(text.trim())?.[1];
  if (!digits) return text;
  return `#${digits.length === 3 ? digits.replace(/./g, "$&$&") : digits}`;
});

const repairPalette = onlyFields({
  ...Object.fromEntries(COLOUR_ROLES.map(({ role }) => [role, normalizeHexColour])),
  nhan2: (colour) => (colour === undefined || colour === "" ? null : normalizeHexColour(colour)),
});

/** Halfway between two steps, the smaller. */
function nearestRadius(value: unknown) {
  const radius = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  if (typeof radius !== "number" || !Number.isFinite(radius)) return value;
  return [...DeckStyle.shape.bo.values].reduce((nearest, step) =>
    Math.abs(step - radius) < Math.abs(nearest - radius) ? step : nearest,
  );
}

const repairDeck2Look = onlyFields({
  css: repairDeckCss,
  phong: onlyFields({
    tieuDe: ifText((name) => resolveFont(name, false)),
    than: ifText((name) => resolveFont(name, true)),
  }),
  kieu2: onlyFields({
    huong: (text) => cutField(text, 300),
    mau: repairPalette,
    the: oneOf(DeckStyle.shape.the.options, "vien"),
    bo: nearestRadius,
    chuyen: oneOf(DeckStyle.shape.chuyen.options, "mo"),
    vao: oneOf(DeckStyle.shape.vao.options, "mo"),
  }),
});

function looseBoolean(value: unknown) {
  if (typeof value !== "string") return value ?? false;
  const word = value.trim().toLowerCase();
  if (word === "true") return true;
  return word === "false" || word === "" ? false : value;
}

const repairOutlineSlide = onlyFields({
  loai: oneOf(SLIDE_KINDS, "kien_thuc"),
  tieuDe: (text) => cutField(text, 120),
  y: (text) => cutField(text ?? "", 600),
  hinh: (text) => cutField(text ?? "", 300),
  tuongTac: looseBoolean,
  ghiChu: (text) => cutField(text ?? "", 2000),
  boCuc: oneOf(SLIDE_LAYOUTS, "chu_hinh"),
  nen: oneOf(SLIDE_BACKGROUNDS, "sang"),
  noi: looseBoolean,
});

/** An outline slide that its contract has not seen yet. */
type DraftSlide = Record<string, unknown>;

/** Changes the slides in place. */
function enforceLayoutRules(slides: DraftSlide[]) {
  const [first, ...middle] = slides;
  const last = middle.pop();
  if (first) Object.assign(first, { boCuc: "bia", nen: "dam", tuongTac: false, noi: false });
  if (last) Object.assign(last, { boCuc: "cam_on", nen: "dam", tuongTac: false });

  const keepFirst = (count: number, field: string, value: unknown, otherwise: unknown) => {
    for (const slide of slides.filter((each) => each[field] === value).slice(count)) slide[field] = otherwise;
  };
  keepFirst(INTERACTIVE_SLIDES.max, "tuongTac", true, false);
  for (const slide of middle) slide.boCuc = fittingLayout(slide);
  keepFirst(ACCENT_SLIDES_MAX, "nen", "nhan", "sang");
  keepFirst(MORPHING_SLIDES_MAX, "noi", true, false);
  addInteraction(middle);
}

/** What a slide gets instead of a layout that is reserved for others. */
const STAND_IN_LAYOUTS: Partial<Record<SlideLayout, SlideLayout>> = {
  trac_nghiem: "chu_hinh",
  bia: "phat_bieu",
  cam_on: "phat_bieu",
};

function fittingLayout({ loai, boCuc, tuongTac }: DraftSlide) {
  if (loai === "quiz") return "trac_nghiem";
  const wanted = boCuc as SlideLayout;
  const layout = STAND_IN_LAYOUTS[wanted] ?? wanted;
  return tuongTac === true && !INTERACTIVE_LAYOUTS.includes(layout) ? "hinh_lon" : layout;
}

/** Those with the most room for a model come first. */
const LAYOUTS_TO_MAKE_INTERACTIVE: SlideLayout[] = ["hinh_lon", "cac_buoc", "chu_hinh"];

/** Makes up for too few interactive slides with those that plan a picture. */
function addInteraction(slides: DraftSlide[]) {
  const missing = INTERACTIVE_SLIDES.min - slides.filter(({ tuongTac }) => tuongTac === true).length;
  const pictured = slides.filter(({ tuongTac, hinh }) => tuongTac !== true && typeof hinh === "string" && hinh.trim());
  const candidates = LAYOUTS_TO_MAKE_INTERACTIVE.flatMap((layout) => pictured.filter(({ boCuc }) => boCuc === layout));
  for (const slide of candidates.slice(0, Math.max(missing, 0))) slide.tuongTac = true;
}

export const repairDeck2Outline = someFields({
  giaoDien: repairDeck2Look,
  slides: ifList((written) => {
    const slides = written.map(repairOutlineSlide);
    if (slides.every(isRecord)) enforceLayoutRules(slides);
    return slides;
  }),
});
