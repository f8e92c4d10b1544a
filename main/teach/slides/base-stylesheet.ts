/**
 * What every deck page needs to show one slide at a time, in px of the 1600 × 900 stage. Defaults stand in `:where`, so
 * that any class of a look overrides them; what a look must not override is `!important`.
 */

export const RIGHT_COLOUR = "#1E8E3E";
/**
 * Goes into the stylesheet below as the outline of a choice marked `lx-sai`, as the colour above
 * does for `lx-dung`.
 */
export const WRONG_COLOUR = "#C5221F";

/**
 * The stage's corner sits at the centre of the window and scales from there, so whoever scales it
 * must also shift it back by half its scaled size: 400 and 225 px at scale 0.5. Hidden steps keep
 * their room, so showing one moves nothing; a hidden explanation takes none, so the slide grows
 * when it appears. The watermark's line is 132 px high and starts at 384, which puts its middle at
 * 450, half the stage. Print mode shows all slides, one to a page. `lx-cuoi` cuts motion to zero
 * time, so it lands on its end at once.
 */
export const deckBaseStylesheet = `
*, *::before, *::after { box-sizing: border-box }
html, body { margin: 0; height: 100%; overflow: hidden; background: transparent }
html.lx-mode-chieu, .lx-mode-chieu body { background: #000 }
#lx-stage { position: absolute; left: 50%; top: 50%; width: 1600px; height: 900px; transform-origin: 0 0; overflow: clip }

.lx-slide {
  position: absolute; left: 0; top: 0; width: 1600px; height: 900px; padding: 64px 84px 70px;
  display: none; flex-direction: column;
  background: #fff; color: #13232C; font-family: var(--lx-phong-than); font-size: 24px; line-height: 1.5;
}
.lx-slide.lx-on { display: flex }
:where(.lx-slide) {
  h1, h2, h3 { font-family: var(--lx-phong-tieu-de); margin: 0; line-height: 1.1 }
  h1 { font-size: 64px }
  h2 { font-size: 52px }
  h3 { font-size: 30px }
  p { margin: 0 }
  p, li { text-wrap-style: pretty }
  button { font-family: inherit }
}
/* A formula is broken only when it is longer than a line. */
.lx-tex:not(:has(.katex-display)) { display: inline-block }

[data-buoc] { transition: opacity .35s ease, visibility .35s ease }
html:not(.lx-mode-sua) [data-buoc]:not(.lx-hien) { opacity: 0; visibility: hidden }
@media (prefers-reduced-motion: reduce) { [data-buoc] { transition: none } }

[data-lx-chon] { cursor: pointer }
[data-lx-chon].lx-dung { outline: 4px solid ${RIGHT_COLOUR}; outline-offset: 2px }
[data-lx-chon].lx-sai { outline: 4px solid ${WRONG_COLOUR}; outline-offset: 2px }
html:not(.lx-dang-sua, .lx-hien-giai) [data-lx-cau]:not(.lx-da-tra) [data-lx-giai] { display: none !important }

.lx-logo {
  position: absolute !important; top: 20px !important; right: 24px !important;
  width: 160px !important; height: 80px !important;
  object-fit: contain; object-position: top right; z-index: 5; pointer-events: none;
}
.lx-wm {
  position: absolute; z-index: 6; left: 0; right: 0; top: 384px;
  text-align: center; font-size: 132px; font-weight: 700; line-height: 1; white-space: nowrap;
  color: rgba(180,35,24,.16); transform: rotate(-18deg); pointer-events: none;
}

.lx-cuoi, .lx-cuoi * {
  &, &::before, &::after {
    transition-duration: 0s !important; transition-delay: 0s !important;
    animation-duration: 0s !important; animation-delay: 0s !important; animation-iteration-count: 1 !important;
  }
}

html.lx-mode-in {
  &, body { height: auto; overflow: visible; background: #fff; print-color-adjust: exact }
  #lx-stage { position: static; transform: none; width: 1600px; height: auto; overflow: visible }
  .lx-slide { display: flex; position: relative; overflow: hidden; break-after: page }
  /* In one piece: an ornament that leaves the slide would otherwise be stretched onto the next page. */
  .lx-slide { contain: size }
}
@page { size: 1600px 900px; margin: 0 }
`;
