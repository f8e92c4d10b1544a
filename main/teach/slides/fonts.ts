/** Which fonts a deck page carries, and which it asks for first. */
import { isKieu2Look } from "#core/teach/deck-look.ts";
import { FONT_CATALOGUE, type FontFamily, resolveFont, SLIDE_FONTS } from "#core/teach/fonts.ts";
import type { DeckAppearance } from "./page-options.ts";
import { isColour, rootVariables } from "./theme-variables.ts";

type Look = DeckAppearance["look"];
type Template = DeckAppearance["template"];

interface FontChoice {
  tieuDe: FontFamily;
  than: FontFamily;
  /** The template's own names. */
  mau: { tieuDe: string; than: string } | null;
  /** What the look's own stylesheet may name besides. */
  more: FontFamily[];
}

const NEUTRAL_FONTS = { tieuDe: "Be Vietnam Pro", than: "Be Vietnam Pro" } as const;
const SERIF_FAMILIES: FontFamily[] = ["Noto Serif", "Lora", "Playfair Display", "Fraunces"];
const MAX_TEMPLATE_COLOURS = 12;

function fontChoice(look: Look, template: Template): FontChoice {
  if (!template) return { ...(look?.phong ?? NEUTRAL_FONTS), mau: null, more: [] };
  const table = isKieu2Look(look) ? FONT_CATALOGUE : SLIDE_FONTS;
  return {
    tieuDe: resolveFont(template.phong.tieuDe, false, table),
    than: resolveFont(template.phong.than, true, table),
    mau: template.phong,
    more: look ? [look.phong.tieuDe, look.phong.than] : [],
  };
}

export function deckFonts(look: Look, template: Template) {
  const { tieuDe, than, more } = fontChoice(look, template);
  return [...new Set([tieuDe, than, ...more])];
}

/** The template's font wins where the machine has it; the family in the page stands behind it. */
function familyList(chosen: FontFamily, own = "") {
  const names = [own.replace(/["\\<>;{}\r\n\f]/g, "").trim()].filter(
    (name) => name && name.toLowerCase() !== chosen.toLowerCase(),
  );
  const generic = SERIF_FAMILIES.includes(chosen) ? "serif" : "sans-serif";
  return [...[...names, chosen].map((name) => `"${name}"`), generic].join(", ");
}

/** The two font lists, and the template's colours by their place in its list. */
export function fontVariablesCss(look: Look, template: Template) {
  const { tieuDe, than, mau } = fontChoice(look, template);
  const colours = template?.mau.slice(0, MAX_TEMPLATE_COLOURS) ?? [];
  return rootVariables({
    "phong-tieu-de": familyList(tieuDe, mau?.tieuDe),
    "phong-than": familyList(than, mau?.than),
    ...Object.fromEntries(colours.map((colour, index) => [`mau-${index + 1}`, isColour(colour) ? colour : undefined])),
  });
}
