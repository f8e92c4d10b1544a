import "./Logo.css";
import { classes } from "./classes.ts";

/** The product's mark, an open book that stands as an L. Without an `svg` of its own, for use inside other drawings. */
export const LogoShapes = () => (
  <>
    <polygon className="ui-logo-glyph__left" points="56,44 236,134 236,460 56,370" />
    <polygon className="ui-logo-glyph__right" points="264,214 444,124 444,370 264,460" />
  </>
);

const LogoGlyph = ({ tone = "color" }: { tone?: "color" | "onBrand" }) => (
  <svg
    className={classes("ui-logo-glyph", tone === "onBrand" && "ui-logo-glyph--on-brand")}
    viewBox="36 36 428 428"
    aria-hidden="true"
  >
    <LogoShapes />
  </svg>
);

export const Logo = ({ size }: { size: "hero" | "rail" }) => (
  <span className={`lx-logo lx-logo--${size}`}>
    <span className="lx-logo__tile" aria-hidden="true">
      <LogoGlyph tone="onBrand" />
    </span>
    <span className="lx-logo__name">Lessora</span>
  </span>
);
