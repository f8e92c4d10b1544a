import "./Infotip.css";
import { type ReactNode, useId } from "react";
import { Icon } from "./icons.tsx";

/** An explanation on demand: it shows while the pointer is over it or the focus is inside. */
export function Infotip({
  text,
  side = "top",
  size = 14,
}: {
  text: ReactNode;
  side?: "top" | "bottom";
  size?: number;
}) {
  const id = useId();
  return (
    <span className="ui-infotip" data-side={side}>
      <button type="button" className="ui-infotip__btn" aria-label="Giải thích" aria-describedby={id}>
        <Icon name="info" size={size} />
      </button>
      <span id={id} className="ui-infotip__bubble" role="tooltip">
        {text}
      </span>
    </span>
  );
}
