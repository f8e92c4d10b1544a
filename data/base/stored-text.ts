/** How the store writes times and work profiles, and how it folds names for matching. */
import { joinWorkProfiles, type WorkProfile, WorkProfileList } from "#core/base/vocabularies.ts";
import { InvalidInputError } from "./errors.ts";

/** The time as ISO-8601 text of 24 characters in UTC, so that stored times sort as text. */
export function toIsoTimestamp(at: Date) {
  const year = at instanceof Date ? at.getUTCFullYear() : Number.NaN;
  if (!(year >= 0 && year <= 9999)) throw new InvalidInputError(["at"]);
  return at.toISOString();
}

export function joinProfiles(profiles: readonly WorkProfile[]) {
  const checked = WorkProfileList.safeParse(profiles);
  if (!checked.success) throw new InvalidInputError(["profiles"]);
  return joinWorkProfiles(checked.data);
}

/** The text without accents and capitals: what a teacher types in a hurry matches what is written. */
export const foldText = (text: string) =>
  text.normalize("NFD").replace(/\p{M}/gu, "").replaceAll("đ", "d").replaceAll("Đ", "D").toLowerCase();
