/** The demonstration deck as a finished model, for tests and measurements of what shows and exports decks. */
import { DECK_FORMAT, type DeckModel } from "#core/teach/deck-model.ts";
import { DECK_KNOWLEDGE_SLIDES, type TemplateHint } from "#core/teach/deck-skills.ts";
import type { DeckSetup } from "#core/teach/setup.ts";
import { DEFAULT_SLIDE_CHECK } from "#core/teach/slide.ts";
import { deck2Outline, deck2Slide, deckOutline, deckSlide } from "./skills.ts";

/**
 * Five questions make three quiz slides, and with the other twelve a deck of fifteen.
 */
const SETUP: DeckSetup = {
  mon: "toan",
  lop: 10,
  chuong: { index: 1, name: "Hàm số, đồ thị và ứng dụng" },
  chuDe: { index: 1, key: "c1t1", name: "Hàm số bậc hai", yccd: [] },
  tenBai: "Hàm số bậc hai và đường parabol",
  header: { truong: "", to: "", giaoVien: "" },
  ghiChu: "",
  quiz: [2, 1, 1, 1],
  mauId: null,
};

/**
 * `kit` and `mau` are taken out here so that they don't end up in the setup.
 */
export function sampleDeck({
  kit = true,
  mau = null,
  ...changes
}: Partial<DeckSetup> & { kit?: boolean; mau?: TemplateHint | null } = {}): DeckModel {
  const setup = { ...SETUP, ...changes };
  // The skills take chapter and topic as bare names, so the objects of the setup are replaced.
  const lesson = { ...setup, monTen: "Toán", chuong: setup.chuong.name, chuDe: setup.chuDe.name, yccd: [] };
  const request = { ...lesson, soSlide: DECK_KNOWLEDGE_SLIDES, giaoAn: null, mau };
  const { giaoDien, slides: danBai } = deck2Outline(request);
  // The slides are written from the kit's outline in both cases; without the kit the three layout
  // fields are left out. `viTri` counts from 1, and the ids run from s0001.
  const slides = danBai.map(({ loai, tieuDe, boCuc, nen, noi }, at) => ({
    id: `s${String(at + 1).padStart(4, "0")}`,
    loai,
    tieuDe,
    ...(kit && { boCuc, nen, noi }),
    ...(kit ? deck2Slide : deckSlide)({ ...lesson, danBai, viTri: at + 1, yeuCau: null }),
    kiemTra: DEFAULT_SLIDE_CHECK,
  }));
  // Without the kit, just the look is taken from `deckOutline`.
  return {
    format: DECK_FORMAT,
    setup,
    giaoDien: kit ? giaoDien : deckOutline(request).giaoDien,
    slides,
    edited: [],
    prefilled: [],
  };
}
