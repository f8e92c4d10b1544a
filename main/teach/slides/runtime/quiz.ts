/** Quiz questions need no script of their own: the runtime sets the classes, and the stylesheets show what they mean. */
import { all } from "./page.ts";

export const QUESTION = "[data-lx-cau]";
export const OPTION = "[data-lx-chon]";
export const RIGHT_OPTION = `${OPTION}[data-dung]`;

export function makeOptionsFocusable(section: Element) {
  for (const option of all(section, `${OPTION}:not(button)`)) {
    if (!option.hasAttribute("tabindex")) option.tabIndex = 0;
    option.role ??= "button";
  }
}

/** Shows the right options and the explanation. */
export function reveal(question: Element) {
  for (const right of all(question, RIGHT_OPTION)) right.classList.add("lx-dung");
  question.classList.add("lx-da-tra");
}

/** A question can be answered again. */
export function answer(option: Element) {
  const question = option.closest(QUESTION);
  if (!question) return;
  for (const each of all(question, OPTION)) each.classList.remove("lx-chon", "lx-dung", "lx-sai");
  option.classList.add("lx-chon", option.matches(RIGHT_OPTION) ? "lx-dung" : "lx-sai");
  reveal(question);
}
