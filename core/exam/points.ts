/** Points of an exam are whole hundredths everywhere; only what teachers read has a comma. */
import { range } from "../base/lists.ts";
import type { ExamForm, PointsScale } from "./setup.ts";

/** 7,5 and 7,25 and 10,0. */
export function formatPoints(hundredths: number) {
  const digits = String(hundredths).padStart(3, "0");
  return `${digits.slice(0, -2)},${digits.slice(-2).replace(/0$/, "")}`;
}

/** Without essays the multiple-choice questions are worth the whole scale; with them, seven tenths. */
export function defaultPointsSplit(scale: PointsScale, form: ExamForm) {
  const total = scale * 100;
  const diemTL = form === "tn" ? 0 : (total * 3) / 10;
  return { diemTN: total - diemTL, diemTL };
}

/** The quotient of two whole numbers, rounded half up without leaving them. */
export const divideRounded = (dividend: number, divisor: number) =>
  Math.floor((2 * dividend + divisor) / (2 * divisor));

/** What each of `count` equal questions is worth, and how far the printed total then is from the true one. */
export function equalShare(total: number, count: number) {
  if (count === 0) return null;
  const each = divideRounded(total, count);
  return { each, total: each * count, diff: each * count - total };
}

/** Parts that add up exactly and differ by one at most, the larger ones first. */
export const fairSplit = (total: number, count: number) =>
  range(count).map((place) => Math.floor(total / count) + (place < total % count ? 1 : 0));
