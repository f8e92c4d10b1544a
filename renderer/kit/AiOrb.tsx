import "./AiOrb.css";
import { useId } from "react";
import { Hud } from "./Hud.tsx";

/** The assistant's sign: a still star, and the turning rings while it works. */
export function AiOrb({ size, playing }: { size: "sm" | "md"; playing: boolean }) {
  const gradient = useId();
  if (playing) {
    return (
      <span className={`lx-ai-orb lx-ai-orb--${size} lx-ai-orb--playing lx-ai-orb--hud`}>
        <Hud size={size} />
      </span>
    );
  }
  return (
    <span className={`lx-ai-orb lx-ai-orb--${size}`} aria-hidden="true">
      <span className="lx-ai-orb__glow" />
      <span className="lx-ai-orb__ring" />
      <span className="lx-ai-orb__core" />
      <svg className="lx-ai-orb__stars" viewBox="0 0 24 24" aria-hidden="true">
        <linearGradient id={gradient} x1="0" y1="0" x2="1" y2="1">
          {[0, 0.35, 0.65, 1].map((offset) => (
            <stop key={offset} offset={offset} />
          ))}
        </linearGradient>
        <path d={star(10, 13.5, 8.5, 1.6)} fill={`url(#${gradient})`} />
        <path d={star(18.5, 5.5, 4, 0.8)} />
      </svg>
    </span>
  );
}

/** A star with four points, each `reach` from the centre, and a `waist` between them. */
export const star = (x: number, y: number, reach: number, waist: number) =>
  [
    `M${x} ${y - reach}`,
    `Q${x + waist} ${y - waist} ${x + reach} ${y}`,
    `Q${x + waist} ${y + waist} ${x} ${y + reach}`,
    `Q${x - waist} ${y + waist} ${x - reach} ${y}`,
    `Q${x - waist} ${y - waist} ${x} ${y - reach}Z`,
  ].join("");
