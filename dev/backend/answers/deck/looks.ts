/** The looks of the demonstration deck: two on the layout kit, and one with a stylesheet of its own. */
import { fixThemeContrast, relativeLuminance } from "#core/teach/contrast.ts";
import type { DeckPalette, Kieu1Look, Kieu2Look } from "#core/teach/deck-look.ts";
import type { TemplateHint } from "#core/teach/deck-skills.ts";

/**
 * `so-the` is the number on a card. It has no `lx-` prefix, so `withoutKit` leaves it alone and
 * `freeLook` styles it under the same name.
 */
const OWN_CLASSES = ".so-the{color:var(--lx-nhan);font-family:var(--lx-phong-tieu-de);font-weight:700}";

/**
 * Drawn just on slides whose `nen` is `dam` or `nhan`. Counted from the slide's bottom right
 * corner, the offsets leave 640 by 480 pixels of the 900 pixel box inside. The tint is mixed from
 * `currentColor`, so it follows the text colour of either background.
 */
const RIPPLES = `.lx-slide[data-nen="dam"]::before,.lx-slide[data-nen="nhan"]::before{content:"";right:-260px;bottom:-420px;width:900px;height:900px;border-radius:50%;background:color-mix(in srgb,currentColor 6%,transparent)}`;

/**
 * The look for subjects other than `nguvan` and `lichsu`, and the starting look of every deck
 * without the kit. `deck2Edit` tells the looks apart by `huong` and `deckEdit` by the colour
 * `nhan`, so both must differ from those of PAPER.
 */
export const WATER: Kieu2Look = {
  css: OWN_CLASSES + RIPPLES,
  phong: { tieuDe: "Lexend", than: "Be Vietnam Pro" },
  kieu2: {
    huong: "Đài phun nước: xanh nước sâu, những vòng sóng tròn và một tia nắng màu cam.",
    mau: {
      nen: "#f5fafc",
      nen2: "#e3f0f5",
      dam: "#0c2f45",
      chu: "#10303f",
      chuPhu: "#48687a",
      nhan: "#0a6f94",
      nhan2: "#e07a1f",
      vien: "#c5dbe5",
    },
    the: "bong",
    bo: 16,
    chuyen: "mo",
    vao: "len",
  },
};

/**
 * Shares its stylesheet with WATER; the palette, fonts, corners and movements make the difference.
 */
export const PAPER: Kieu2Look = {
  css: OWN_CLASSES + RIPPLES,
  phong: { tieuDe: "Fraunces", than: "Nunito" },
  kieu2: {
    huong: "Trang sách cũ: mực mận chín trên giấy ấm, nét mảnh và góc vuông.",
    mau: {
      nen: "#fbf7f4",
      nen2: "#f3e9e4",
      dam: "#3a1428",
      chu: "#33202a",
      chuPhu: "#6f5862",
      nhan: "#a32952",
      nhan2: "#2b8a7e",
      vien: "#d9c6c0",
    },
    the: "vien",
    bo: 0,
    chuyen: "day",
    vao: "mo",
  },
};

/** A template's own colours in the roles that give a deck its character, and greys in the others. */
function templatePalette(colours: string[]): DeckPalette {
  // Sorts a copy, because the template's own order is still needed below for the two accents.
  const darkestFirst = colours.toSorted((a, b) => relativeLuminance(a) - relativeLuminance(b));
  // Plain greys for backgrounds, text and lines, whatever the template's colours are.
  const greys = { nen: "#fafafa", nen2: "#efefef", chu: "#1f1f1f", chuPhu: "#5c5c5c", vien: "#d4d4d4" };
  // Needs at least one colour, which `onTemplate` makes sure of. With a single colour, `dam` and
  // `nhan` start out the same and `nhan2` is null. The palette is what `fixThemeContrast` returns,
  // not the raw colours.
  return fixThemeContrast({ ...greys, dam: darkestFirst[0]!, nhan: colours[0]!, nhan2: colours[1] ?? null });
}

/**
 * No template, or one without colours, gives back the look itself. Otherwise the ripples go and
 * the palette is replaced, while fonts and `huong` stay, so `deck2Edit` still recognises the look.
 */
export const onTemplate = (look: Kieu2Look, template: TemplateHint | null | undefined): Kieu2Look =>
  template?.mau.length
    ? { ...look, css: OWN_CLASSES, kieu2: { ...look.kieu2, mau: templatePalette(template.mau) } }
    : look;

/** A look of the first kind has no kit, so the same slides are written with its own names. */
export const withoutKit = (code: string) => code.replace(/(?<!data-)lx-(?!phong)/g, "");

/**
 * The class names are the kit's as `withoutKit` leaves them; `data-lx-` attributes keep their
 * prefix. With a template no background is set, and a dark one (`toi`) turns the text to the light
 * colour `nen`. The template's palette is not used. `nhan` must stay in this text, since
 * `deckEdit` searches for it.
 */
export const freeLook = ({ kieu2: { mau } }: Kieu2Look, template: TemplateHint | null | undefined): Kieu1Look => ({
  phong: { tieuDe: "Lexend", than: "Be Vietnam Pro" },
  css: `:root{--nhan:${mau.nhan};--nhan2:${mau.nhan2};--vien:${mau.vien};--nen2:${mau.nen2};--chu:${mau.chu}}
.lx-slide{font-size:26px;color:${template?.nen?.toi ? mau.nen : mau.chu}${template ? "" : `;background:${mau.nen}`}}
.lx-slide h1,.co-1{font-size:84px;line-height:1.2;font-weight:700}.co-2{font-size:52px}.co-3,.trich{font-size:34px}
.dau{margin-bottom:36px}.nhan{font-size:22px;font-weight:700;color:var(--nhan)}.chu-thich{font-size:20px}
.than,.cot,.the,.cau{display:flex;flex-direction:column;gap:24px}.than,.cot{flex:1;min-height:0;justify-content:center}
.than-giua{align-items:center;text-align:center}.hang,.chuoi{display:flex;gap:32px}.chuoi>.the{flex:1}
.luoi-2,.luoi-3,.lua-chon{display:grid;grid-template-columns:1fr 1fr;gap:24px}.luoi-3{grid-template-columns:1fr 1fr 1fr}
.the,[data-lx-giai]{padding:28px;border-radius:12px;background:var(--nen2);color:var(--chu)}
.so-the,.so-lon{font-weight:700;color:var(--nhan)}.so-lon{font-size:150px;line-height:1.2}
.trich{padding-left:24px;border-left:4px solid var(--nhan)}.khung-hinh{display:grid;place-items:center}
.bang{border-collapse:collapse}.bang th,.bang td{padding:14px 18px;text-align:left;border-bottom:2px solid var(--vien)}
.nut,[data-lx-chon]{padding:16px 24px;border:2px solid var(--vien);border-radius:12px;background:none;font:inherit;color:inherit;text-align:left}
.nut{align-self:start}.thanh-keo{accent-color:var(--nhan)}.chan{font-size:20px}`,
});
