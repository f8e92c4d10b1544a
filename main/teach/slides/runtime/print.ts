/** Turns the live deck into pages: every slide as it ends, and after each quiz a page with its answers. */
import { all, fontsLoaded, painted } from "./page.ts";
import { QUESTION, reveal } from "./quiz.ts";
import type { LiveSlide } from "./slide.ts";

function pixelsOf(canvas: HTMLCanvasElement) {
  try {
    return canvas.toDataURL("image/png");
  } catch {
    // A canvas that cannot be read is printed as the browser can.
    return "";
  }
}

/** A copy of a canvas is blank, and a 3D one is not always printed. */
function replaceByPicture(canvas: HTMLCanvasElement) {
  const src = pixelsOf(canvas);
  if (!src.startsWith("data:image/")) return undefined;
  const picture = Object.assign(new Image(), { src, alt: "", className: canvas.className });
  picture.style.cssText = canvas.style.cssText;
  const { offsetWidth: width, offsetHeight: height } = canvas;
  if (width > 0 && height > 0) Object.assign(picture.style, { width: `${width}px`, height: `${height}px` });
  canvas.replaceWith(picture);
  return picture.decode();
}

function answerCopy(section: HTMLElement) {
  const copy = section.cloneNode(true) as HTMLElement;
  copy.setAttribute("data-lx-dap-an", "");
  for (const question of all(copy, QUESTION)) reveal(question);
  return copy;
}

export async function prepareForPrint(slides: LiveSlide[]) {
  for (const slide of slides) {
    slide.section.classList.add("lx-on");
    slide.finish();
  }
  await painted();
  const sections = slides.map(({ section }) => section);
  await Promise.allSettled(
    sections.flatMap((section) => all<HTMLCanvasElement>(section, "canvas")).map(replaceByPicture),
  );
  for (const section of sections) if (section.querySelector(QUESTION)) section.after(answerCopy(section));
  // An explanation may hold the deck's first formula.
  await fontsLoaded();
}
