/** Keeps the page beside the form at the place that is being edited. Their headings are the same, and in the same order. */
import { useEffect, useRef } from "react";

const FORM_HEADINGS = ".lx-plan-fields > header, .lx-activity__head";
const PAGE_HEADINGS = ".lx-doc-section, .lx-doc-activity";

/** The scroll positions at which each heading stands at the top, between those of the beginning and the end. */
function stopsOf(box: HTMLElement, headings: string) {
  const origin = box.getBoundingClientRect().top - box.scrollTop;
  const tops = [...box.querySelectorAll(headings)].map((heading) => heading.getBoundingClientRect().top - origin);
  return [0, ...tops, box.scrollHeight];
}

function scrollAlong(form: HTMLElement, page: HTMLElement) {
  const [from, to] = [stopsOf(form, FORM_HEADINGS), stopsOf(page, PAGE_HEADINGS)];
  const next = from.findIndex((stop) => stop > form.scrollTop);
  if (next < 1 || from.length !== to.length) return;
  const share = (form.scrollTop - from[next - 1]!) / (from[next]! - from[next - 1]!);
  page.scrollTop = to[next - 1]! + share * (to[next]! - to[next - 1]!);
}

/** `page` is for the box that scrolls, whose last child is the sheet. */
export function useScrollAlong() {
  const form = useRef<HTMLDivElement>(null);
  const page = useRef<HTMLElement>(null);
  const follow = () => scrollAlong(form.current!, page.current!);
  // A long sheet is drawn a stretch at a time, and may not have reached the form's place yet.
  useEffect(() => {
    if (typeof ResizeObserver === "undefined") return;
    const [formBox, pageBox] = [form.current!, page.current!];
    const observer = new ResizeObserver(() => scrollAlong(formBox, pageBox));
    observer.observe(pageBox.lastElementChild!);
    return () => observer.disconnect();
  }, []);
  return { form, page, follow };
}
