const FOCUSABLE = "button, [href], input, select, textarea, [tabindex]";

/** Where Tab stops inside a panel, in order. The browser passes by what is hidden, and stops once in a group of radios. */
export function tabStops(panel: HTMLElement) {
  const reachable = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) =>
      element.tabIndex >= 0 &&
      !element.matches(":disabled") &&
      element.getAttribute("aria-hidden") !== "true" &&
      !element.closest("[hidden]"),
  );
  const radios = reachable.filter((element) => element instanceof HTMLInputElement && element.type === "radio");
  return reachable.filter((element) => !radios.includes(element) || element === stopInGroup(element, radios));
}

function stopInGroup(radio: HTMLElement, radios: HTMLElement[]) {
  const group = (radios as HTMLInputElement[]).filter(({ name }) => name === (radio as HTMLInputElement).name);
  return group.find(({ checked }) => checked) ?? group.find((one) => one === document.activeElement) ?? group[0];
}

/** Tab goes round inside the dialog. */
export function keepTabInside(panel: HTMLElement, event: KeyboardEvent) {
  const stops = tabStops(panel);
  const index = stops.indexOf(document.activeElement as HTMLElement);
  const atEdge = event.shiftKey ? index <= 0 : index === -1 || index === stops.length - 1;
  if (!atEdge) return;
  event.preventDefault();
  (stops.at(event.shiftKey ? -1 : 0) ?? panel).focus();
}
