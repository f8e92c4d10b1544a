/** Runs in the page: formulas made into elements by the typesetter alone, with no screen around them. */
import katex from "katex";

export function typesetAll(formulas: string[]) {
  for (const tex of formulas)
    katex.render(tex, document.createElement("span"), { strict: "ignore", throwOnError: false });
}
