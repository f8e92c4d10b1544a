/** A deck's style and a teacher's template as the custom properties that the stylesheets and the slides draw with. */
import { contrastRatio, readableTextColour, relativeLuminance } from "#core/teach/contrast.ts";
import { BIG_NUMBER_SIZES, type DeckStyle, TEXT_SIZES } from "#core/teach/deck-look.ts";
import { type DeckTemplateLook, TemplatePicture } from "#core/teach/deck-template.ts";
import { hasDarkBackground } from "../templates/look.ts";
import type { DeckAppearance } from "./page-options.ts";

/** What is written into a stylesheet is checked here once more, whoever stored it. */
export const isColour = (value: string | null): value is string => /^#[0-9a-f]{6}$/i.test(value ?? "");
export const isPicture = (value: string | null | undefined): value is string =>
  TemplatePicture.safeParse(value).success;

/** A property without a value is left out. */
export function rootVariables(variables: Record<string, string | undefined>) {
  const declarations = Object.entries(variables).flatMap(([name, value]) => (value ? `--lx-${name}:${value}` : []));
  return `:root{${declarations.join(";")}}`;
}

const FILLED_CARD = { vien: "none", bong: "none", chu: "var(--lx-chu)", phu: "var(--lx-chu-phu)" };
const CARD_STYLES = {
  vien: { nen: "transparent", vien: "1px solid var(--lx-vien)", bong: "none", chu: "inherit", phu: "inherit" },
  bong: { ...FILLED_CARD, nen: "var(--lx-nen)", bong: "0 4px 24px rgba(0,0,0,.06)" },
  nen: { ...FILLED_CARD, nen: "var(--lx-nen2)" },
};

const MIN_TEXT_RATIO = 4.5;
const MIN_LARGE_TEXT_RATIO = 3;

/** The template's own lightest or darkest colour, where that can be read on its background. */
export function readableTextOnTemplate(template: DeckTemplateLook) {
  const isDark = hasDarkBackground(template);
  const ground = template.nen.mau;
  const pick = template.mau
    .filter(isColour)
    .sort((a, b) => relativeLuminance(b) - relativeLuminance(a))
    .at(isDark ? 0 : -1);
  const isReadable = pick && isColour(ground) && contrastRatio(pick, ground) >= MIN_TEXT_RATIO;
  return isReadable ? pick.toLowerCase() : readableTextColour(isDark ? "#000000" : "#ffffff");
}

export function themeVariablesCss(
  { mau, bo, the }: DeckStyle,
  { scale = "thuong", template }: Pick<DeckAppearance, "scale" | "template">,
) {
  const onDark = readableTextColour(mau.dam);
  return rootVariables({
    nen: mau.nen,
    nen2: mau.nen2,
    dam: mau.dam,
    chu: mau.chu,
    "chu-phu": mau.chuPhu,
    nhan: mau.nhan,
    vien: mau.vien,
    nhan2: mau.nhan2 ?? mau.nhan,
    "tren-dam": onDark,
    "tren-nhan": readableTextColour(mau.nhan),
    // The accent is chosen for light backgrounds, and may vanish on the dark one.
    "so-tren-dam": contrastRatio(mau.nhan, mau.dam) < MIN_LARGE_TEXT_RATIO ? onDark : undefined,
    bo: `${bo}px`,
    ...Object.fromEntries(Object.entries(CARD_STYLES[the]).map(([part, value]) => [`the-${part}`, value])),
    "the-tren-nen2": the === "vien" ? "transparent" : "var(--lx-nen)",
    ...Object.fromEntries(TEXT_SIZES[scale].map((size, index) => [`co-${index + 1}`, `${size}px`])),
    "co-so": `${BIG_NUMBER_SIZES[scale]}px`,
    "chu-tren-mau": template ? readableTextOnTemplate(template) : undefined,
  });
}

export function templateBackgroundCss({ nen }: DeckTemplateLook) {
  const colour = isColour(nen.mau) ? nen.mau : undefined;
  if (isPicture(nen.anh)) return `.lx-slide{background:${colour ?? "#fff"} url("${nen.anh}") center/cover no-repeat}`;
  return colour ? `.lx-slide{background:${colour}}` : "";
}
