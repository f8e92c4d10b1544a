/**
 * The browser removes a tag with its last letter. A teacher who rubs out the hidden answer "5" and types "6" means the
 * new answer to be hidden too, so what is typed next at that very place goes back into the tag.
 */
import { all, FORMULAS } from "./page.ts";

/** The tags of the edited text, from the outer to the inner, with the letters that they had before a deletion. */
let before: { length: number; tags: { tag: Element; text: string }[] } | undefined;
let emptied: { tags: Element[]; text: string; node: Node | null; offset: number } | undefined;

export function noteTagsBeforeDeletion(element: Element) {
  const tags = all(element, `:not(${FORMULAS}, .lx-tex *)`).map((tag) => ({ tag, text: tag.textContent }));
  before = { length: element.textContent.length, tags };
}

export function noteEmptiedTags(element: Element) {
  const deleted = (before?.length ?? 0) - element.textContent.length;
  const gone = before?.tags.filter(({ tag, text }) => !tag.isConnected && text && text.length === deleted) ?? [];
  const { anchorNode: node, anchorOffset: offset } = getSelection()!;
  emptied = gone[0] && { tags: gone.map(({ tag }) => tag), text: gone[0].text, node, offset };
  before = undefined;
}

/** Puts the old letters back, selected: to type over a tag's letters keeps the tag. */
export function reviveEmptiedTags() {
  const selection = getSelection()!;
  const last = emptied;
  emptied = undefined;
  if (!last || !selection.isCollapsed || selection.anchorNode !== last.node || selection.anchorOffset !== last.offset)
    return;
  const letters = new Text(last.text);
  let content: Node = letters;
  for (const tag of last.tags.toReversed()) {
    tag.replaceChildren(content);
    content = tag;
  }
  // A text without letters is held open by a line break.
  if (last.node instanceof Element && last.node.innerHTML === "<br>") last.node.replaceChildren();
  selection.getRangeAt(0).insertNode(content);
  selection.setBaseAndExtent(letters, 0, letters, letters.length);
}
