/** The failures of a page, by slide. They are kept for the checker and told to the host; none stops another slide. */
import { post } from "./page.ts";

/** What the page was doing, as the teacher and the AI read it. */
type Stage = "nạp" | "sự kiện" | "dựng" | "mở slide" | "rời slide" | "chạy" | "vẽ 3D" | "kiểm tra" | "in";

export const NO_SLIDE = "*";
export const MAX_ERRORS = 8;
const MAX_LENGTH = 200;

const lists = new Map<string, Set<string>>();

/** A script may throw anything, also a value that cannot be written as text. */
function messageOf(thrown: unknown) {
  try {
    return String((thrown as Error | null)?.message || thrown);
  } catch {
    return typeof thrown;
  }
}

export function report(id: string, stage: Stage, thrown: unknown) {
  const message = `Lỗi JS (${stage}): ${messageOf(thrown)}`.slice(0, MAX_LENGTH);
  const list = lists.get(id) ?? new Set();
  if (list.size < MAX_ERRORS) lists.set(id, list.add(message));
  post({ lx: "error", id, message });
}

/** Runs code of a slide, and answers whether it came to its end. */
export function guarded(id: string, stage: Stage, work: () => void) {
  try {
    work();
    return true;
  } catch (error) {
    report(id, stage, error);
    return false;
  }
}

/** A slide's own failures, then those that belong to no slide. */
export const errorsOf = (id: string) => [id, NO_SLIDE].flatMap((key) => [...(lists.get(key) ?? [])]);

/** Charges what nobody caught to the slide whose script is loading, else to the one that is shown. */
export function reportUncaught(slides: { loading(): string | undefined; shown(): string | undefined }) {
  // Nobody reads the console, and a loop of failures that were all told to it would flood the browser.
  for (const type of ["error", "unhandledrejection"]) window.addEventListener(type, (event) => event.preventDefault());
  window.addEventListener("error", ({ error, message }) => {
    // A picture that failed to load tells neither.
    if (!error && !message) return;
    const loading = slides.loading();
    report(loading ?? slides.shown() ?? NO_SLIDE, loading ? "nạp" : "sự kiện", error ?? message);
  });
  window.addEventListener("unhandledrejection", ({ reason }) => report(slides.shown() ?? NO_SLIDE, "sự kiện", reason));
}
