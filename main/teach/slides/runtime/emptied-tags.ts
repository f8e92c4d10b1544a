/**
 * The browser removes a tag with its last letter, and types before a tag whose first letter is gone. A teacher who
 * makes the hidden answer "5" a "6", or "15" a "25", means the new answer to be hidden too, so what is typed next at
 * that very place goes back into the tag.
 */
import { all, FORMULAS } from "./page.ts";

/** The edited text before a deletion, and its tags from the outer to the inner. Places are counted in letters. */
let before: { text: string; tags: { tag: Element; start: number; end: number }[] } | undefined;
/** The tags that began with `letters` at the place `at`. With `lostBlank`, the blank before them went too. */
let emptied: { tags: Element[]; letters: string; at: number; lostBlank: boolean } | undefined;

function placeOf(element: Element, node: Node, offset: number) {
  const range = new Range();
  range.setStart(element, 0);
  range.setEnd(node, offset);
  return range.toString().length;
}

function caretIn(element: Element) {
  const { anchorNode, anchorOffset, isCollapsed } = getSelection()!;
  return anchorNode && isCollapsed ? placeOf(element, anchorNode, anchorOffset) : -1;
}

const isBlank = (text: string) => text.trim() === "";

export function noteTagsBeforeDeletion(element: Element) {
  const tags = all(element, `:not(${FORMULAS}, .lx-tex *)`).map((tag) => {
    const start = placeOf(element, tag, 0);
    return { tag, start, end: start + tag.textContent.length };
  });
  before = { text: element.textContent, tags };
}

export function noteEmptiedTags(element: Element) {
  if (!before) return;
  const { text, tags } = before;
  before = undefined;
  const from = caretIn(element);
  const to = from + text.length - element.textContent.length;
  const hit = tags.filter(
    ({ start, end }) =>
      start >= from &&
      !isBlank(text.slice(start, Math.min(end, to))) &&
      isBlank(text.slice(from, start) + text.slice(end, to)),
  );
  if (hit[0]) {
    const { start, end } = hit[0];
    const letters = text.slice(start, Math.min(end, to));
    emptied = { tags: hit.map(({ tag }) => tag), letters, at: from, lostBlank: start > from };
  } else if (emptied?.at === to && isBlank(text.slice(from, to))) emptied = { ...emptied, at: from, lostBlank: true };
  else emptied = undefined;
}

export function forgetEmptiedTags() {
  emptied = undefined;
}

/** Doubles the letter after the caret and selects the first of the two, in steps that the teacher's undo knows of. */
function selectSpareLetter(selection: Selection) {
  selection.modify("extend", "forward", "character");
  const letter = selection.toString();
  if (selection.getRangeAt(0).cloneContents().querySelector(`br, ${FORMULAS}`)) return selection.collapseToStart();
  document.execCommand("insertText", false, letter + letter);
  selection.modify("move", "backward", "character");
  selection.modify("extend", "backward", "character");
}

/** Leaves letters of the tags selected: to type over a tag's letters keeps the tag. */
export function reviveEmptiedTags(element: Element, typed: string | null) {
  const selection = getSelection()!;
  // On Windows a double click selects the blank after the word too, and to type over both would lose the word's tag.
  if (/\S\s+$/.test(selection.toString())) {
    noteTagsBeforeDeletion(element);
    document.execCommand("delete");
    noteEmptiedTags(element);
  }
  const last = emptied;
  emptied = undefined;
  if (!last || caretIn(element) !== last.at) return;
  if (last.lostBlank && typed === " ") {
    emptied = { ...last, at: last.at + 1, lostBlank: false };
    return;
  }
  const gone = last.tags.filter(({ isConnected }) => !isConnected);
  if (gone.length === 0) return selectSpareLetter(selection);
  const letters = new Text(last.letters);
  let content: Node = letters;
  for (const tag of gone.toReversed()) {
    tag.replaceChildren(content);
    content = tag;
  }
  const { anchorNode } = selection;
  // A text without letters is held open by a line break.
  if (anchorNode instanceof Element && anchorNode.innerHTML === "<br>") anchorNode.replaceChildren();
  const shortened = last.tags.findLast(({ isConnected }) => isConnected);
  if (shortened) shortened.prepend(content);
  else selection.getRangeAt(0).insertNode(content);
  selection.setBaseAndExtent(letters, 0, letters, letters.length);
}
