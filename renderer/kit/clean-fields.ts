/** No text field of the page takes an invisible control character: it would block every save, and could not be found. */
import { withoutControlChars } from "#core/base/plain-text.ts";

const textFieldOf = ({ target }: Event) =>
  (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement) && target.selectionStart !== null
    ? target
    : null;

const cleanFor = (field: HTMLElement, text: string) =>
  withoutControlChars(text, field instanceof HTMLTextAreaElement ? "\n" : " ");

export function keepFieldsClean() {
  // Inserted as if it were typed, the clean text can be undone like any other.
  addEventListener("beforeinput", (event) => {
    const field = textFieldOf(event);
    if (!field || !event.data || !["insertFromPaste", "insertText"].includes(event.inputType)) return;
    const clean = cleanFor(field, event.data);
    if (clean === event.data) return;
    event.preventDefault();
    document.execCommand("insertText", false, clean);
  });

  // What came another way, dropped for example, is mended before any screen reads it.
  addEventListener(
    "input",
    (event) => {
      const field = textFieldOf(event);
      if (!field) return;
      const { value, selectionStart, selectionEnd } = field;
      const clean = cleanFor(field, value);
      if (clean === value) return;
      // Not through `value`: React would take that for its own doing, and report no change.
      field.setRangeText(clean, 0, value.length);
      field.setSelectionRange(selectionStart, selectionEnd);
    },
    true,
  );
}
