import { useEffect, useState } from "react";
import { limitTexts } from "../texts/limit-texts.ts";

/**
 * Of what is typed or pasted beyond its `maxLength`, a field drops the rest without a word. Answers the sentence that
 * says so, for as long as the field with this id stays full.
 */
export function useCutNotice(id: string, value: unknown, maxLength: number | undefined) {
  const [wasCut, setCut] = useState(false);
  useEffect(() => {
    const field = document.getElementById(id) as HTMLInputElement | HTMLTextAreaElement | null;
    if (!field || maxLength === undefined) return;
    const note = ({ data, isComposing }: InputEvent) => {
      const kept = field.value.length - (field.selectionEnd! - field.selectionStart!);
      const added = data?.replaceAll("\r\n", "\n").length ?? 0;
      if (!isComposing) setCut(added > 0 && kept + added > maxLength);
    };
    // The word of an input method is cut only when it is finished.
    const noteComposed = ({ data }: CompositionEvent) =>
      setCut(!field.value.slice(0, field.selectionEnd!).endsWith(data));
    field.addEventListener("beforeinput", note as EventListener);
    field.addEventListener("compositionend", noteComposed as EventListener);
    return () => {
      field.removeEventListener("beforeinput", note as EventListener);
      field.removeEventListener("compositionend", noteComposed as EventListener);
    };
  }, [id, maxLength]);
  // A character of two units leaves the last place empty.
  return wasCut && maxLength !== undefined && String(value).length >= maxLength - 1 ? limitTexts.full(maxLength) : null;
}
