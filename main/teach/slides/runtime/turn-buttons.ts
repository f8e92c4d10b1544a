/**
 * Two faint buttons in a corner of the show, for the teacher who has only a mouse or a touch board. A click on the slide
 * cannot turn it: that belongs to its quiz, its model or its script.
 */
import type { Stage } from "./stage.ts";

const STYLE = `
:host { position: fixed; bottom: 0; left: 0; z-index: 2147483647; }
div { display: flex; gap: 4px; padding: 8px; opacity: 0.3; transition: opacity 120ms ease-out; }
div:hover { opacity: 1; }
button { width: 36px; height: 36px; padding: 9px; border: 0; border-radius: 8px; background: rgb(0 0 0 / 60%); cursor: pointer; }
svg { display: block; fill: none; stroke: white; stroke-width: 2; stroke-linecap: round; stroke-linejoin: round; }`;

function button(label: string, arrow: string, move: () => void) {
  // The keyboard has its arrows, so Tab goes straight to what the slide offers.
  const element = Object.assign(document.createElement("button"), { ariaLabel: label, tabIndex: -1 });
  element.innerHTML = `<svg viewBox="0 0 24 24"><path d="${arrow}"/></svg>`;
  element.addEventListener("click", () => move());
  return element;
}

export function addTurnButtons(stage: Stage) {
  const row = document.createElement("div");
  row.append(button("Slide trước", "m15 6-6 6 6 6", stage.prev), button("Slide sau", "m9 6 6 6-6 6", stage.next));
  // With the focus, a button would answer to the remote's Space.
  row.addEventListener("mousedown", (event) => event.preventDefault());
  // In a shadow tree, which the deck's own styles do not reach.
  const host = document.createElement("lx-turn");
  host
    .attachShadow({ mode: "open" })
    .append(Object.assign(document.createElement("style"), { textContent: STYLE }), row);
  document.body.append(host);
}
