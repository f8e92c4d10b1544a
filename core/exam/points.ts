/** Points of an exam are whole hundredths everywhere; only what teachers read has a comma. */

/** 7,5 and 7,25 and 10,0. */
export function formatPoints(hundredths: number) {
  const digits = String(hundredths).padStart(3, "0");
  return `${digits.slice(0, -2)},${digits.slice(-2).replace(/0$/, "")}`;
}
