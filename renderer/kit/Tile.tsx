/*
 * Draws an icon on a coloured tile, hidden from screen readers; `size` sets both the tile's class
 * and the icon's size.
 */
import "./Tile.css";
import { Icon, type IconName } from "./icons.tsx";

export type TileAccent = "brand" | "teal" | "coral" | "green";

export const Tile = ({
  icon,
  accent = "brand",
  size = "md",
}: {
  icon: IconName;
  accent?: TileAccent;
  size?: "md" | "lg";
}) => (
  <span className={`ui-tile ui-tile--${accent} ui-tile--${size}`} aria-hidden="true">
    <Icon name={icon} size={size === "lg" ? 28 : 20} />
  </span>
);
