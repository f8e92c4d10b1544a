/** While the browser copies, formulas stand there as they were typed. It would take them to pieces, a letter a line. */
export function copyFormulasAsTyped() {
  addEventListener("copy", () => {
    const selection = getSelection()!;
    // A long reaction is drawn as several formulas within one. Those of a copy just made are still as they were typed.
    const formulas = [...document.querySelectorAll<HTMLElement>("[data-tex]:has(*):not([data-tex] *)")].filter((each) =>
      selection.containsNode(each, true),
    );
    const last = formulas.at(-1);
    if (!last || selection.isCollapsed) return;

    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    const range = selection.getRangeAt(0);
    if (last.contains(range.endContainer)) range.setEndAfter(last);
    const drawn = formulas.map((each) => [...each.childNodes]);
    for (const each of formulas) each.replaceChildren(each.dataset.tex!);
    // The copy is made by then, and the page not yet drawn.
    requestAnimationFrame(() => {
      for (const [at, each] of formulas.entries()) each.replaceChildren(...drawn[at]!);
      selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset);
    });
  });
}
