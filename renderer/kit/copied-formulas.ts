/** While the browser copies, formulas stand there as they were typed. It would take them to pieces, a letter a line. */
export function copyFormulasAsTyped() {
  addEventListener("copy", () => {
    const selection = getSelection()!;
    // A long reaction is drawn as several formulas within one. Those of a copy just made still stand as they were typed.
    const formulas = [...document.querySelectorAll<HTMLElement>("[data-tex]:not([data-tex] *)")].filter(
      (each) => selection.containsNode(each, true) && each.firstChild instanceof Element,
    );
    const [first, last] = [formulas[0], formulas.at(-1)];
    if (!first || !last || selection.isCollapsed) return;

    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    const range = selection.getRangeAt(0);
    if (first.contains(range.startContainer)) range.setStartBefore(first);
    if (last.contains(range.endContainer)) range.setEndAfter(last);
    // What is drawn stays in its place, unseen: an answer that is still being written may draw it anew.
    const drawn = formulas.flatMap((each) => [...each.children] as HTMLElement[]);
    for (const each of drawn) each.style.display = "none";
    const typed = formulas.map((each) => document.createTextNode(each.dataset.tex!));
    for (const [at, each] of formulas.entries()) each.prepend(typed[at]!);
    // The copy is made by then, and the page not yet drawn.
    requestAnimationFrame(() => {
      for (const each of typed) each.remove();
      for (const each of drawn) each.style.display = "";
      selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset);
    });
  });
}
