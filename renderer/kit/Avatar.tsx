/*
 * Picks the picture or the initials by whether `src` is null, and hides both from screen readers,
 * so the name has to be readable elsewhere.
 */
import "./Avatar.css";
import { classes } from "./classes.ts";

/** The teacher's picture, or the first letters of the name. */
export const Avatar = ({ name, src, className }: { name: string; src: string | null; className?: string }) => (
  <span className={classes("lx-avatar", className)} aria-hidden="true">
    {src === null ? firstLetters(name) : <img className="lx-avatar-img" src={src} alt="" />}
  </span>
);

function firstLetters(name: string) {
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  // Spreading the word takes a whole code point, so a surrogate pair is not split: " an  binh chi"
  // gives "AB".
  return words.map((word) => [...word][0]!.toUpperCase()).join("") || "LX";
}
