import "./UpdateIllustration.css";
import type { ReactNode } from "react";
import { star } from "../../kit/AiOrb.tsx";

/** What the teacher makes, circling around a new star. `gradientId` is the drawing's own on the page. */
export const UpdateIllustration = ({ gradientId }: { gradientId: string }) => (
  <svg
    className="lx-update-art"
    viewBox="0 0 540 200"
    preserveAspectRatio="xMidYMid slice"
    aria-hidden="true"
    focusable="false"
  >
    <defs>
      <linearGradient id={gradientId} x1="0" y1="0" x2="1" y2="1">
        <stop className="lx-update-art__from" offset="0.15" />
        <stop className="lx-update-art__to" offset="0.9" />
      </linearGradient>
      <radialGradient id={`${gradientId}-glow`}>
        <stop className="lx-update-art__from" offset="0" stopOpacity={0.3} />
        <stop className="lx-update-art__from" offset="1" stopOpacity={0} />
      </radialGradient>
    </defs>

    <g className="lx-update-art__rings" transform="rotate(-9 270 100)">
      <ellipse cx={270} cy={100} rx={98} ry={50} />
      <ellipse cx={270} cy={100} rx={166} ry={78} strokeDasharray="2 7" />
      <ellipse cx={270} cy={100} rx={240} ry={90} />
    </g>
    <path className="lx-update-art__links" d="M172 96 214 98M326 98 376 88M312 132 340 148" />
    <g className="lx-update-art__nodes">
      <circle cx={193} cy={97} r={3.5} />
      <circle cx={352} cy={93} r={3.5} />
      <circle cx={202} cy={37} r={3} />
      <circle cx={254} cy={180} r={3} />
      <circle cx={507} cy={62} r={3} />
      <circle cx={33} cy={138} r={3} />
    </g>

    <Sheet x={138} y={96} width={56} height={72} turn={-8}>
      <path className="lx-update-art__title" d="M-18 -22H4" />
      <path className="lx-update-art__lines" d="M-18 -10H18M-18 0H18M-18 10H12M-18 20H16" />
    </Sheet>
    <Sheet x={414} y={82} width={88} height={56} turn={6}>
      <path className="lx-update-art__bars" d="M-28 14V2M-14 14V-8M0 14V-14" />
      <circle className="lx-update-art__dot" cx={24} cy={-6} r={8} />
    </Sheet>
    <Sheet x={364} y={158} width={48} height={40} turn={-5}>
      <path className="lx-update-art__lines" d="M-14 -8H14M-14 1H14M-14 10H4" />
    </Sheet>

    <circle cx={270} cy={100} r={92} fill={`url(#${gradientId}-glow)`} />
    <rect className="lx-update-art__tile" x={230} y={60} width={80} height={80} rx={22} />
    <path d={star(270, 100, 27, 5)} fill={`url(#${gradientId})`} />

    <g className="lx-update-art__stars">
      <path d={star(72, 92, 8, 1.5)} />
      <path d={star(322, 36, 7, 1.3)} />
      <path d={star(478, 142, 9, 1.7)} />
      <path d={star(190, 166, 6, 1.1)} />
    </g>
  </svg>
);

/** A small card, drawn around its own middle. */
const Sheet = (place: { x: number; y: number; width: number; height: number; turn: number; children: ReactNode }) => (
  <g transform={`translate(${place.x} ${place.y}) rotate(${place.turn})`}>
    <rect
      className="lx-update-art__sheet"
      x={-place.width / 2}
      y={-place.height / 2}
      width={place.width}
      height={place.height}
      rx={7}
    />
    {place.children}
  </g>
);
