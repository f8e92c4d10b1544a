/** Text rules shared by the dialogs of the interface, the command table and the store. */
import { z } from "zod";

/** The longest project name, in code points. */
export const PROJECT_NAME_MAX = 200;

/** Counts Unicode code points: an emoji is one, a lone surrogate is one. */
export function codePointLength(text: string) {
  let length = 0;
  for (const _ of text) length += 1;
  return length;
}

/** True when the text survives storage as UTF-8: no NUL, no lone surrogate. */
export const isStorableText = (text: string) => !text.includes("\0") && text.isWellFormed();

const hasLength = (min: number, max: number) => (text: string) => {
  const length = codePointLength(text);
  return length >= min && length <= max;
};

/** Text of `min` to `max` code points, kept as typed. */
export const BoundedText = (min: number, max: number) =>
  z
    .string()
    .refine(hasLength(min, max), `độ dài từ ${min} tới ${max} ký tự`)
    .refine((text) => !text.includes("\0"), "không được chứa ký tự NUL");

/** `BoundedText` that is not blank. */
export const RequiredText = (max: number) =>
  BoundedText(1, max).refine((text) => text.trim() !== "", "không được để trống");

/** A project's name as the teacher typed it, trimmed. */
export const ProjectName = z
  .string()
  .trim()
  .refine(hasLength(1, PROJECT_NAME_MAX), `độ dài từ 1 tới ${PROJECT_NAME_MAX} ký tự`)
  .refine(isStorableText, "chứa ký tự không lưu được");
export type ProjectName = z.infer<typeof ProjectName>;

/** A name as it is stored, or typed again to confirm a deletion; `ProjectName` is the stricter rule for a new one. */
export const ProjectNameText = z.string().refine((name) => name !== "" && codePointLength(name) <= PROJECT_NAME_MAX);
export type ProjectNameText = z.infer<typeof ProjectNameText>;
