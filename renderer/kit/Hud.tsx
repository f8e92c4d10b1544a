/*
 * Draws dashed circles around a filled core in a box of 100 by 100, with the logo's shapes on top.
 * The `size` decides the class, the core's radius and whether there is a fourth ring. Nothing here
 * sets a movement; each ring has a class of its own for the stylesheet.
 */
import "./Hud.css";
import { useId } from "react";
import { LogoShapes } from "./Logo.tsx";

/**
 * At `lg` the fourth ring, with radius 28.5 and stroke 3, reaches in to 27, so a core of 23 leaves
 * a gap of 4.
 */
const coreRadius = { sm: 27, md: 26, lg: 23 };

/** Turning rings around the product's mark: AI is at work. `pathLength` makes the dashes parts of a hundred. */
export function Hud({ size }: { size: "sm" | "md" | "lg" }) {
  // Ids are shared by the whole page, so each drawing needs its own for `url(#…)` to find the
  // right filter.
  const glow = useId();
  // `22 5 6 67` adds up to 100, so it gives two arcs in one turn; `4 2 4 15` adds up to 25 and
  // repeats four times.
  const ring = { cx: 50, cy: 50, fill: "none", pathLength: 100 };
  return (
    <svg className={`lx-hud lx-hud--${size}`} viewBox="0 0 100 100" aria-hidden="true" focusable="false">
      <filter id={glow} x="-30%" y="-30%" width="160%" height="160%">
        <feGaussianBlur stdDeviation={1.4} result="blur" />
        <feMerge>
          <feMergeNode in="blur" />
          <feMergeNode in="SourceGraphic" />
        </feMerge>
      </filter>
      <g className="lx-hud__ring lx-hud__ring--1" filter={`url(#${glow})`}>
        <circle {...ring} r={46} strokeWidth={1.5} opacity={0.25} />
        <circle {...ring} r={46} strokeWidth={4} strokeDasharray="22 5 6 67" />
      </g>
      <g className="lx-hud__ring lx-hud__ring--2">
        <circle {...ring} r={40} strokeWidth={3} strokeDasharray="0.7 1.8" />
      </g>
      <g className="lx-hud__ring lx-hud__ring--3" filter={`url(#${glow})`}>
        <circle {...ring} r={34} strokeWidth={3} strokeDasharray="26 14 12 48" />
      </g>
      {size === "lg" && (
        <g className="lx-hud__ring lx-hud__ring--4">
          <circle {...ring} r={28.5} strokeWidth={3} strokeDasharray="4 2 4 15" />
        </g>
      )}
      <circle className="lx-hud__core" cx={50} cy={50} r={coreRadius[size]} />
      <g className="ui-logo-glyph--on-brand" transform="translate(50 51) scale(0.075) translate(-250 -250)">
        <LogoShapes />
      </g>
    </svg>
  );
}
