/** A formula, or a part of one, is copied as it was typed. The browser would take it to pieces, a letter a line. */
export function copyFormulasAsTyped() {
  addEventListener("copy", (event) => {
    const selection = getSelection();
    if (!selection || selection.isCollapsed || !event.clipboardData) return;
    const range = selection.getRangeAt(0).cloneRange();
    const { commonAncestorContainer: node } = range;
    const around = node instanceof Element ? node : node.parentElement!;
    // A long reaction is drawn as several formulas within one.
    const formula = around.closest("[data-tex]:not([data-tex] *)");
    if (formula) range.selectNode(formula);

    // Outside a form, a copied radio button would take the choice from its original.
    const copy = document.createElement("form");
    copy.append(range.cloneContents());
    const formulas = copy.querySelectorAll<HTMLElement>("[data-tex]");
    if (formulas.length === 0) return;
    for (const each of formulas) each.replaceWith(each.dataset.tex!);
    const html = copy.innerHTML;
    // Rows and cells are nothing without their table.
    const isInTable = around.matches("table, thead, tbody, tr");
    event.clipboardData.setData("text/html", isInTable ? `<table>${html}</table>` : html);

    // Only what is laid out has lines, and the questions out of sight are not.
    copy.style.cssText = "position: fixed; white-space: pre-wrap";
    for (const each of copy.querySelectorAll<HTMLElement>("*")) each.style.contentVisibility = "visible";
    document.body.append(copy);
    // biome-ignore lint/performance/useDomNodeTextContent: it has no lines
    event.clipboardData.setData("text/plain", copy.innerText);
    copy.remove();
    event.preventDefault();
  });
}
