/** How a user turn tells the look of a deck: the teacher's template, a free look, or a look on the layout kit. */
import {
  BIG_NUMBER_SIZES,
  type DeckPalette,
  type DeckStyle,
  type Kieu1Look,
  type Kieu2Look,
  type SizeClass,
  TEXT_SIZES,
} from "#core/teach/deck-look.ts";
import type { TemplateHint } from "#core/teach/deck-skills.ts";
import { oneLine, quoted, textBlock } from "../turn-lines.ts";

/**
 * The order here is the order in which the kit turn lists the colours. The outline repair builds
 * its palette fields from the same list, so a new role has to be added here to be repaired as well
 * as told. The variable is spelled out because it can't be had by prefixing the role: chuPhu goes
 * with --lx-chu-phu.
 */
export const COLOUR_ROLES: { role: keyof DeckPalette; label: string; variable: string }[] = [
  { role: "nen", label: "nền sáng", variable: "--lx-nen" },
  { role: "nen2", label: "nền sáng thứ hai", variable: "--lx-nen2" },
  { role: "dam", label: "màu đậm", variable: "--lx-dam" },
  { role: "chu", label: "chữ", variable: "--lx-chu" },
  { role: "chuPhu", label: "chữ phụ", variable: "--lx-chu-phu" },
  { role: "nhan", label: "màu nhấn", variable: "--lx-nhan" },
  { role: "nhan2", label: "màu nhấn thứ hai", variable: "--lx-nhan2" },
  { role: "vien", label: "nét kẻ", variable: "--lx-vien" },
];

/** The page works these out from the palette. */
const DERIVED_COLOURS = ["chữ trên nền đậm var(--lx-tren-dam)", "chữ trên nền nhấn var(--lx-tren-nhan)"];

/**
 * Keyed by the style's own type, so a new card style doesn't compile until it has a label.
 */
const CARD_STYLE_LABELS: Record<DeckStyle["the"], string> = {
  vien: "viền mảnh, không bóng",
  bong: "bóng rất nhẹ, không viền",
  nen: "nền phẳng, không viền không bóng",
};

export const SCALE_NAMES: Record<SizeClass, string> = { lon: "thang lớn", thuong: "thang thường" };

const fontPair = ({ tieuDe, than }: TemplateHint["phong"]) => `tiêu đề ${quoted(tieuDe)}, thân ${quoted(than)}`;

/**
 * A background without a colour of its own still gets a line, because toi alone decides the ink:
 * null with toi true says that text and strokes must be light.
 */
function templateBackgroundLine({ mau, toi }: NonNullable<TemplateHint["nen"]>) {
  const ink = toi ? "nền tối: chữ và nét vẽ phải sáng" : "nền sáng: chữ và nét vẽ phải tối";
  return `Nền của mẫu: ${mau === null ? "không có màu nền riêng" : `màu ${mau}`}, ${ink}.`;
}

export function templateLines(template: TemplateHint | null) {
  if (!template) return ["Giao diện: AI tự làm giao diện theo môn, lớp và chủ đề (giáo viên không dùng mẫu)."];
  // coNen and nen are told separately, so the lines can say that there is no background of its own
  // and still call it dark.
  const { mau, phong, coLogo, coNen, nen } = template;
  // The variables count from 1: two colours become --lx-mau-1 and --lx-mau-2. An empty list joins
  // to an empty string, which picks the "không có" line below.
  const colours = mau.map((colour, index) => `--lx-mau-${index + 1}: ${colour}`).join(", ");
  return [
    "Giao diện: theo mẫu PowerPoint của giáo viên.",
    colours ? `Màu của mẫu (app đặt sẵn thành biến CSS): ${colours}.` : "Màu của mẫu: không có.",
    `Phông của mẫu: ${fontPair(phong)}.`,
    coLogo ? "Mẫu có logo: app đặt logo ở góc trên bên phải của mọi slide." : "Mẫu không có logo.",
    coNen
      ? "Mẫu có nền riêng (ảnh hoặc màu): app đặt nền đó cho mọi slide."
      : "Mẫu không có ảnh nền hay màu nền riêng.",
    ...(nen ? [templateBackgroundLine(nen)] : []),
  ];
}

export const deckLookLines = ({ phong, css }: Kieu1Look) => [
  `Phông của bộ: ${fontPair(phong)}.`,
  ...textBlock("CSS CỦA BỘ (app đã nạp trên mọi slide):", css, "HẾT CSS."),
];

export function deck2LookLines({ phong, css, kieu2: { huong, mau, the, bo } }: Kieu2Look, coChu: SizeClass) {
  // A role set to null is left out of the line. With nhan2 null, seven palette colours are named,
  // then the two derived ones.
  const colours = COLOUR_ROLES.filter(({ role }) => mau[role] !== null).map(
    ({ role, label, variable }) => `${label} var(${variable}) ${mau[role]}`,
  );
  // The sizes run from lx-co-1 on. The large scale gives "96, 56, 38, 30, 22; con số lớn
  // .lx-so-lon: 168 px".
  const sizes = `${TEXT_SIZES[coChu].join(", ")}; con số lớn .lx-so-lon: ${BIG_NUMBER_SIZES[coChu]} px`;
  // The design direction passes through oneLine so that a line break in it can't split this line
  // of the turn. Stylesheet text of nothing but white space counts as none.
  return [
    `Hướng thiết kế của bộ: ${oneLine(huong)}`,
    `Màu theo vai: ${[...colours, ...DERIVED_COLOURS].join("; ")}.`,
    `Kiểu thẻ: ${CARD_STYLE_LABELS[the]}; bo góc ${bo} px.`,
    `Cỡ chữ năm bậc lx-co-1 đến lx-co-5 (${SCALE_NAMES[coChu]}, px): ${sizes}.`,
    `Phông của bộ: ${fontPair(phong)}.`,
    ...(css.trim() ? textBlock("CSS RIÊNG CỦA BỘ:", css, "HẾT CSS.") : ["CSS RIÊNG CỦA BỘ: không có."]),
  ];
}
