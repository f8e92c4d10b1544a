/**
 * The look proposals for a slide deck: the teacher describes a look in words, the AI answers with three suggestions put
 * together from closed lists of words.
 */
import { z } from "zod";
import { TrimmedText } from "../base/utf16-text.ts";

/** The base design. */
export const THEME_BASES = [
  "xanh_lessora", // the product's blue, neat
  "giay_ke", // squared paper; mathematics and science
  "bien_tap", // editorial, classic; literature and history
  "vuon_nang", // sunny garden, cheerful; primary school
  "chuyen_nghiep", // professional, formal
  "khoi_mau", // colour blocks, bold
  "bang_den", // blackboard: dark background, chalk text
  "toi_gian", // minimal
] as const;

/** Title font and body font. */
export const THEME_FONT_PAIRS = [
  "noto", // Noto Serif for both
  "space_lexend", // Space Grotesk, Lexend
  "playfair_lora", // Playfair Display, Lora
  "baloo_nunito", // Baloo 2, Nunito
  "space_bevn", // Space Grotesk, Be Vietnam Pro
  "lexend_bevn", // Lexend, Be Vietnam Pro
  "fraunces_nunito", // Fraunces, Nunito
  "bevn", // Be Vietnam Pro for both
] as const;

/** The background pattern. */
export const THEME_PATTERNS = [
  "tron", // plain
  "giay", // lined paper
  "luoi", // grid
  "cham", // dots
  "goc", // corner ornament
] as const;

/** What sets off a title. */
export const THEME_TITLE_BARS = [
  "dai", // colour band
  "gach_chan", // underline
  "vach_ben", // side bar
] as const;

/** How cards are drawn. */
export const THEME_CARD_STYLES = [
  "to_mau", // filled
  "vien", // outlined
  "nhan_dan", // sticker
  "toi_gian", // minimal
] as const;

/** How much text stands on a slide. */
export const THEME_DENSITIES = [
  "thoang", // airy
  "chuan", // standard
  "gon", // compact
] as const;

/** How content comes into view. */
export const THEME_MOTIONS = [
  "khong", // no motion
  "hien_dan", // fade in
  "truot_len", // slide up
  "lan_luot", // one point after another
] as const;

/** Ready-made presentation frames. They are words of a suggestion only; the application draws none of them. */
export const DECK_FRAME_IDS = [
  "tin_hieu@1", // paper background, deep orange, large numbers; mathematics
  "san_khau@1", // white background, deep blue band; physics and chemistry
  "hinh_khoi@1", // round colour blocks, playful; primary school
  "chia_doi@1", // cover split in two halves, stickers; primary and lower secondary
  "tap_chi@1", // magazine, classic, quotations; history, geography, literature, English
  "nang_luong@1", // dark background, lime green; informatics
  "neon@1", // dark background, glowing blue and pink text; informatics and technology
  "dong_lenh@1", // dark terminal-like background, green text; programming
  "vo_o_li@1", // squared exercise-book paper with a red margin; primary school, handwriting, spelling
  "luoi_toa_do@1", // squared paper with coordinate axes; mathematics and physics
  "bang_xanh@1", // slate-green chalkboard in a wooden frame; any subject
  "giay_kraft@1", // warm brown kraft paper, tape and stamps; rustic, handmade
  "canh_doi_giay@1", // green cut-paper hills, sun and clouds; geography, biology, natural science
  "canh_bang_phan@1", // green board in a wooden frame, chalk graph strokes; mathematics and physics
  "canh_trang_vo@1", // notebook page with a red margin, tape, sticky notes; primary school
  "canh_muc_tau@1", // rice paper, ink-wash mountains, red seal; literature, history, civic education
  "canh_thi_nghiem@1", // laboratory flasks and molecules; chemistry, biology, physics, natural science
  "canh_vu_tru@1", // dark starry sky, the Sun and planets; physics and geography
  "canh_bien_giay@1", // paper waves, a boat, wooden posts; geography and history
  "canh_ban_do@1", // old map paper, compass, dashed route; history and geography
  "canh_sac_mau@1", // round colour patches, characters, stickers; primary school and English
  "canh_ma_nguon@1", // dark background, code window, flowchart; informatics
] as const;

/** A colour of a suggestion: upper case only. */
export const THEME_COLOUR_PATTERN = /^#[0-9A-F]{6}$/;

/** Characters that do not show: zero-width ones, direction marks, annotation marks and tags. */
export const HIDDEN_CHAR_PATTERN =
  /[\u200B\u200E\u200F\u061C\u202A-\u202E\u2066-\u2069\u2060-\u2064\uFEFF\u180E\uFFF9-\uFFFB\u{E0000}-\u{E007F}]/u;

/** A control character, a line or paragraph separator, or a hidden character. */
export const CONTROL_OR_HIDDEN_PATTERN = new RegExp(`[\\p{Cc}\\u2028\\u2029]|${HIDDEN_CHAR_PATTERN.source}`, "u");

/** The first line of the text sent to "k12.slide.theme". */
export const SLIDE_THEME_HEADER = "YÊU CẦU: GỢI Ý GIAO DIỆN SLIDE";

const SUGGESTIONS = 3;

export const SlideThemeInput = z.strictObject({
  /** The look in the teacher's words. Its characters are checked before it is trimmed. */
  moTa: z
    .string()
    .refine((text) => !CONTROL_OR_HIDDEN_PATTERN.test(text), "mô tả không chứa ký tự điều khiển")
    .pipe(TrimmedText(300, 3)),
});
export type SlideThemeInput = z.infer<typeof SlideThemeInput>;

/** `n` suggestions. */
export const SlideThemeFrame = z.strictObject({ n: z.literal(SUGGESTIONS) });
export type SlideThemeFrame = z.infer<typeof SlideThemeFrame>;

const ThemeColour = z.string().regex(THEME_COLOUR_PATTERN);

export const ThemeSuggestion = z.strictObject({
  /** A short name of the look. */
  ten: TrimmedText(40),
  coSo: z.enum(THEME_BASES),
  /** Main accent, second accent and background. */
  nhan: ThemeColour,
  nhanPhu: ThemeColour,
  nen: ThemeColour,
  boChu: z.enum(THEME_FONT_PAIRS),
  hoaTiet: z.enum(THEME_PATTERNS),
  thanhTieuDe: z.enum(THEME_TITLE_BARS),
  kieuThe: z.enum(THEME_CARD_STYLES),
  matDo: z.enum(THEME_DENSITIES),
  khung: z.enum(DECK_FRAME_IDS).nullable().default(null),
  chuyenDong: z.enum(THEME_MOTIONS).default("hien_dan"),
});
export type ThemeSuggestion = z.infer<typeof ThemeSuggestion>;

export const SlideThemeOutput = z.strictObject({ goiY: z.array(ThemeSuggestion).length(SUGGESTIONS) });
export type SlideThemeOutput = z.infer<typeof SlideThemeOutput>;
