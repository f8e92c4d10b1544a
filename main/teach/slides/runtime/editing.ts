/** The teacher edits a slide's texts where they stand. The page only reports an edit; its host stores it. */
import type * as Frame from "#core/teach/deck-frame.ts";
import { AUTHORED, editableHtml, KEEPER } from "./markup.ts";
import { all, around, fontsLoaded, inFrame, painted, post } from "./page.ts";
import type { Stage } from "./stage.ts";

/** The contract's own module would bring its schemas into every page; the type keeps the two numbers the same. */
const INLINE_TEXT_MAX: typeof Frame.INLINE_TEXT_MAX = 4000;

const TEXT = "[data-lx-t]";

/** A caret that got into a formula, as the Home key puts it there, could neither write nor leave. */
const EDITING_STYLE = `
.lx-dang-sua .lx-tex { user-select: none }
.lx-dang-sua ${TEXT} { cursor: text; user-select: text }
.lx-dang-sua ${TEXT}:hover { outline: 2px dashed rgba(0,0,0,.35); outline-offset: 4px }
.lx-dang-sua ${TEXT}[contenteditable="true"] { outline: 2px solid #2f7d4f; outline-offset: 4px }`;

let editing = false;
/** `shown` brings a cancelled edit back; `stored` tells whether a committed one changed anything. */
let edit: { element: HTMLElement; shown: string; stored: string } | undefined;

export const isEditing = () => editing;

function placeCaret(element: HTMLElement, { clientX, clientY }: MouseEvent) {
  const clicked = document.caretPositionFromPoint(clientX, clientY);
  const inFormula = clicked?.offsetNode.parentElement?.closest(".lx-tex");
  const selection = getSelection();
  if (clicked && !inFormula && element.contains(clicked.offsetNode))
    selection?.collapse(clicked.offsetNode, clicked.offset);
  else selection?.collapse(element, element.childNodes.length);
}

function begin(element: HTMLElement, click: MouseEvent) {
  if (edit?.element === element) return;
  end("commit");
  edit = { element, shown: element.innerHTML, stored: editableHtml(element) };
  element.contentEditable = "true";
  if (!element.hasAttribute("tabindex")) element.tabIndex = -1;
  // A formula moves and is deleted as one piece.
  for (const formula of all(element, ".lx-tex")) formula.contentEditable = "false";
  post({ lx: "dang-sua", on: true });
  element.focus();
  placeCaret(element, click);
  // There the browser would take the caret away again.
  if (around(click, ".lx-tex, button")) click.preventDefault();
}

function end(how: "commit" | "cancel") {
  if (!edit) return;
  const { element, shown, stored } = edit;
  edit = undefined;
  for (const each of [element, ...all(element, ".lx-tex")]) each.removeAttribute("contenteditable");
  const html = editableHtml(element);
  const isTooLong = html.length > INLINE_TEXT_MAX;
  const id = element.closest(".lx-slide")?.id;
  if (how === "cancel" || isTooLong) element.innerHTML = shown;
  if (how === "commit" && id) {
    if (isTooLong) post({ lx: "qua-dai", id });
    else if (html !== stored) post({ lx: "text", id, t: Number(element.dataset.lxT), html });
  }
  post({ lx: "dang-sua", on: false });
}

/** When the window closes, an edit that ends with it is heard by nobody. */
function reportTyping() {
  const id = edit?.element.closest(".lx-slide")?.id;
  if (!edit || !id) return;
  const html = editableHtml(edit.element);
  if (html.length <= INLINE_TEXT_MAX) post({ lx: "dang-go", id, t: Number(edit.element.dataset.lxT), html });
}

/** The browser's own command, because the teacher's undo knows of no other way to insert. */
const insertText = (text: string) => document.execCommand("insertText", false, text);

/**
 * The browser drops a tag with its last letter, and types before one that has lost its first. The keeper in that letter's
 * place holds the caret inside: a hidden answer that is typed anew stays hidden.
 */
function holdTag(event: InputEvent) {
  const [range] = event.inputType.startsWith("delete") ? event.getTargetRanges() : [];
  const start = range?.startOffset === 0 && range.startContainer;
  const selection = getSelection();
  if (start instanceof Element && start.hasAttribute(AUTHORED) && selection?.isCollapsed) {
    // The tag begins with a formula, which is deleted as one piece.
    start.prepend(KEEPER);
    return selection.setBaseAndExtent(start, 1, start, 2);
  }
  if (!start || start.previousSibling || !start.parentElement?.hasAttribute(AUTHORED)) return;
  selection?.setBaseAndExtent(start, 0, range.endContainer, range.endOffset);
  // She goes on deleting: the keeper goes, too, and the browser deletes the next letter.
  if (String(selection) === KEEPER) return void document.execCommand("delete");
  event.preventDefault();
  insertText(KEEPER);
}

/** On Windows a double click selects the blank after a word, too. What is typed over both would be outside the word's tag. */
function leaveBlank() {
  const selection = getSelection();
  if (selection?.anchorNode !== selection?.focusNode && /\s$/.test(String(selection)))
    selection?.modify("extend", "backward", "character");
}

function onKeyDown(event: KeyboardEvent) {
  const element = edit?.element;
  // An input method ends a word with these keys.
  if (!element || event.isComposing) return;
  if (event.key === " " && element.closest("button")) {
    // A button takes the space bar for a press, also while its text is edited.
    event.preventDefault();
    insertText(" ");
  } else if (event.key === "Enter" && event.shiftKey) {
    event.preventDefault();
    document.execCommand("insertLineBreak");
  } else if (event.key === "Enter" || event.key === "Escape") {
    event.preventDefault();
    end(event.key === "Enter" ? "commit" : "cancel");
    element.blur();
  }
}

/** Line breaks and the control characters that other programs write for them become one blank with the blanks around. */
const onOneLine = (text: string) => text.replace(/[\s\p{Cc}]+/gu, (gap) => (/[^\t\P{Cc}]/u.test(gap) ? " " : gap));

function onPaste(event: ClipboardEvent) {
  if (!edit) return;
  event.preventDefault();
  const text = onOneLine(event.clipboardData?.getData("text/plain") ?? "");
  if (text) insertText(text);
}

async function tellReady() {
  await fontsLoaded();
  await painted();
  post({ lx: "san-sang" });
}

function setEditing(on: boolean) {
  editing = on;
  document.documentElement.classList.toggle("lx-dang-sua", on);
  if (!on) end("commit");
}

/** For the editor's page: from now on its host chooses the slide, and allows or forbids editing. */
export function obeyHost(stage: Stage) {
  document.head.append(Object.assign(document.createElement("style"), { textContent: EDITING_STYLE }));
  window.addEventListener("message", ({ source, data }) => {
    if (!inFrame || source !== window.parent) return;
    if (data?.lx === "go" && typeof data.n === "number") stage.go(data.n);
    if (data?.lx === "sua") setEditing(data.on === true);
    if (data?.lx === "hien-giai") document.documentElement.classList.add("lx-hien-giai");
    if (data?.lx === "hoi") tellReady();
    // A text that is no longer shown is not always told that it has lost the focus.
    if (!edit?.element.closest(".lx-on")) end("commit");
  });
  // Already with the press, or the host could lay a new page over this one before the click has ended.
  for (const type of ["mousedown", "click"] as const) {
    document.addEventListener(type, (event) => {
      const text = around(event, TEXT);
      if (editing && text && event.button === 0) begin(text, event);
    });
  }
  document.addEventListener("focusout", ({ target }) => target === edit?.element && end("commit"));
  document.addEventListener("keydown", onKeyDown, { capture: true });
  document.addEventListener("paste", onPaste);
  document.addEventListener("dblclick", leaveBlank);
  document.addEventListener("beforeinput", holdTag);
  document.addEventListener("input", reportTyping);
}
