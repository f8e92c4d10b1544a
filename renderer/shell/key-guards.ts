/** `onKeyDown` handlers for buttons that start AI work or confirm a step. */
import type { KeyboardEvent } from "react";

/** A key that is held down presses the button once. */
export function repeatGuard(event: KeyboardEvent) {
  if (event.repeat && (event.key === "Enter" || event.key === " ")) event.preventDefault();
}

/** Besides, an Enter that only ends a word of an input method presses nothing. */
export function keyGuard(event: KeyboardEvent) {
  if (isComposingKey(event.nativeEvent)) event.preventDefault();
  else repeatGuard(event);
}

/** Some input methods are known by the key code alone. */
export const isComposingKey = (event: globalThis.KeyboardEvent) => event.isComposing || event.keyCode === 229;

/** Such a key belongs to its field, and is no shortcut of the screen. */
export const isTypedIntoField = ({ target }: globalThis.KeyboardEvent) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea, select, iframe"));
