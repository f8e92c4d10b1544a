/** The output checks of the deck skills: what an outline, a slide and an edit must keep to beyond their contracts. */
import { sum } from "#core/base/lists.ts";
import { isNearGrey } from "#core/teach/contrast.ts";
import type { DeckPalette, Kieu2Look } from "#core/teach/deck-look.ts";
import {
  DECK_OTHER_SLIDES,
  type DeckEditInput,
  type DeckEditOutput,
  type DeckOutlineInput,
  type DeckOutlineOutput,
  type Kieu2EditInput,
  type Kieu2EditOutput,
  type Kieu2OutlineInput,
  type Kieu2OutlineOutput,
  type Kieu2OutlineSlide,
  type Kieu2SlideInput,
  type OutlineSlide,
  type SlideCode,
  type TemplateHint,
} from "#core/teach/deck-skills.ts";
import { problemList } from "../text-guard.ts";
import { checkCssAddresses, checkDeck2Css } from "./css.ts";
import {
  ACCENT_SLIDES_MAX,
  INTERACTIVE_LAYOUTS,
  INTERACTIVE_SLIDES,
  layoutPlaceholders,
  MORPHING_SLIDES_MAX,
} from "./layouts.ts";
import { COLOUR_ROLES } from "./look-lines.ts";
import { checkSlideCode } from "./slide-code.ts";

type PlaceInOutline = Pick<DeckEditInput, "danBai" | "viTri">;

function checkOutlineCounts({ soSlide, quiz }: DeckOutlineInput, slides: OutlineSlide[]) {
  const limit = soSlide.max + DECK_OTHER_SLIDES;
  const { min, max } = INTERACTIVE_SLIDES;
  const interactive = slides.filter(({ tuongTac }) => tuongTac).length;
  return problemList(
    slides.length > limit && `Dàn bài có ${slides.length} slide, quá ${limit} slide`,
    !slides.some(({ loai }) => loai === "kien_thuc") && "Dàn bài chưa có slide kiến thức",
    (interactive < min || interactive > max) && `Dàn bài có ${interactive} slide tương tác, cần từ ${min} đến ${max}`,
    sum(quiz) > 0 && !slides.some(({ loai }) => loai === "quiz") && "Dàn bài chưa có slide trắc nghiệm",
  );
}

export const checkDeckOutline = (input: DeckOutlineInput, { giaoDien, slides }: DeckOutlineOutput) => [
  ...checkOutlineCounts(input, slides),
  ...checkCssAddresses(giaoDien.css),
];

export const checkDeckSlide = ({ danBai, viTri }: PlaceInOutline, slide: SlideCode) =>
  checkSlideCode(slide, danBai[viTri - 1]?.loai);

const checkEdit = (input: PlaceInOutline, { slide, lamLai }: DeckEditOutput | Kieu2EditOutput, ofLook: string[]) =>
  problemList(
    ...(slide ? checkDeckSlide(input, slide) : []),
    ...ofLook,
    lamLai !== null && Math.max(...lamLai.viTri) > input.danBai.length && "lamLai có slide không có trong dàn bài",
  );

export const checkDeckEdit = (input: DeckEditInput, output: DeckEditOutput) =>
  checkEdit(input, output, output.giaoDien ? checkCssAddresses(output.giaoDien.css) : []);

/** These give a deck its character, so they come from the template; the other roles may also be neutral. */
const CHARACTER_ROLES: (keyof DeckPalette)[] = ["dam", "nhan", "nhan2"];

function checkTemplateColours(templateColours: string[] | undefined, palette: DeckPalette) {
  if (!templateColours?.length) return [];
  return COLOUR_ROLES.flatMap(({ role }) => {
    const colour = palette[role];
    if (colour === null || templateColours.includes(colour)) return [];
    if (CHARACTER_ROLES.includes(role)) return [`Màu ${role} phải là một màu của mẫu`];
    return isNearGrey(colour) ? [] : [`Màu ${role} phải là màu của mẫu hoặc một màu trung tính`];
  });
}

const checkKitLook = ({ css, kieu2 }: Kieu2Look, template: TemplateHint | null | undefined) => [
  ...checkDeck2Css(css),
  ...checkTemplateColours(template?.mau, kieu2.mau),
];

const layoutFindings = ({ loai, boCuc, tuongTac }: Kieu2OutlineSlide, index: number) => [
  (loai === "quiz") !== (boCuc === "trac_nghiem") &&
    `Slide ${index + 1}: mẫu trac_nghiem chỉ dùng cho slide trắc nghiệm, và slide trắc nghiệm phải dùng nó`,
  tuongTac &&
    !INTERACTIVE_LAYOUTS.includes(boCuc) &&
    `Slide ${index + 1}: slide tương tác cần mẫu hinh_lon, chu_hinh hoặc cac_buoc`,
];

export const checkDeck2Outline = (input: Kieu2OutlineInput, { giaoDien, slides }: Kieu2OutlineOutput) =>
  problemList(
    ...checkOutlineCounts(input, slides),
    slides[0]?.boCuc !== "bia" && "Slide đầu phải dùng mẫu bố cục bia",
    slides.at(-1)?.boCuc !== "cam_on" && "Slide cuối phải dùng mẫu bố cục cam_on",
    ...slides.flatMap(layoutFindings),
    slides.filter(({ nen }) => nen === "nhan").length > ACCENT_SLIDES_MAX && "Chỉ một slide được dùng nền nhấn",
    (slides[0]?.noi || slides.filter(({ noi }) => noi).length > MORPHING_SLIDES_MAX) &&
      "Biến hình: tối đa hai chỗ, không ở slide đầu",
    ...checkKitLook(giaoDien, input.mau),
  );

export function checkDeck2Slide(input: Kieu2SlideInput, slide: SlideCode) {
  const layout = input.danBai[input.viTri - 1]?.boCuc;
  const placeholders = layout ? layoutPlaceholders(layout) : [];
  return problemList(
    ...checkDeckSlide(input, slide),
    placeholders.some((text) => slide.html.includes(text)) && "Slide còn chữ giữ chỗ trong ngoặc vuông của khung",
  );
}

export const checkDeck2Edit = (input: Kieu2EditInput, output: Kieu2EditOutput) =>
  checkEdit(input, output, output.giaoDien ? checkKitLook(output.giaoDien, input.mau) : []);
