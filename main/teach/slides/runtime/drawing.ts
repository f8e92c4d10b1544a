/** The two small aids that slide scripts draw and label their figures with. */
import { clamp } from "./page.ts";

export function svg(tag: string, attrs?: Record<string, unknown> | null, parent?: Element | null, text?: unknown) {
  const element = document.createElementNS("http://www.w3.org/2000/svg", tag);
  for (const [name, value] of Object.entries(attrs ?? {})) {
    if (value !== null && value !== undefined) element.setAttribute(name, String(value));
  }
  if (text !== null && text !== undefined) element.textContent = String(text);
  parent?.append(element);
  return element;
}

/** With a decimal comma and points between thousands. What rounds to zero has no sign. */
export function fmt(x: unknown, d?: unknown) {
  const decimals = typeof d === "number" && !Number.isNaN(d) ? clamp(Math.floor(d), 0, 20) : 1;
  return Number(x).toLocaleString("vi-VN", {
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
    signDisplay: "negative",
  });
}
