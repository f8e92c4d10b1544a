/** What a page reports of a slide, and the check that is stored for it. A slide's script can forge the report. */
import { z } from "zod";
import type { SlideCheck } from "#core/teach/slide.ts";

export const SlideCheckReport = z.object({
  loi: z.array(z.string()),
  /** How far content reaches out of the slide. */
  tranPx: z.number(),
  /** How many boxes cut off their own text. */
  chuTran: z.number(),
  buoc: z.number(),
  cau: z.tuple([z.number(), z.number(), z.number(), z.number()]),
  phongThieu: z.array(z.string()),
  /** The slide as it was written, with its editable texts numbered. */
  html: z.string(),
});
export type SlideCheckReport = z.infer<typeof SlideCheckReport>;

const whole = (value: number, most: number) => Math.max(0, Math.min(most, Math.round(value)));
const first = (texts: string[], count: number, length: number) =>
  texts.slice(0, count).map((text) =>
    text
      .replace(/\p{Cc}/gu, " ")
      .slice(0, length)
      .toWellFormed(),
  );

/** A missing font alone does not fail a slide: another stands in for it. */
export function normaliseSlideCheck(report: SlideCheckReport): SlideCheck {
  const [tranPx, chuTran] = [whole(report.tranPx, 5000), whole(report.chuTran, 10_000)];
  const loi = first(report.loi, 8, 200);
  if (tranPx > 0) loi.push(`Tràn khung ${tranPx} px`);
  if (chuTran > 0) loi.push(`${chuTran} chữ tràn hộp`);
  return {
    trangThai: loi.length === 0 ? "dat" : "can_xem",
    loi,
    tranPx,
    buoc: whole(report.buoc, 20),
    cau: report.cau.map((count) => whole(count, 10)) as SlideCheck["cau"],
    treo: false,
    phongThieu: first(report.phongThieu, 4, 60),
  };
}
