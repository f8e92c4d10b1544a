import { Button } from "../kit/Button.tsx";
import { callCommand } from "../shell/bridge.ts";

/** Opens the application's menu under itself. */
export const AppMenuButton = ({ compact = false }: { compact?: boolean }) => (
  <Button
    variant="ghost"
    size="sm"
    leftIcon="more"
    className="lx-menu-btn lx-no-drag"
    aria-label="Menu ứng dụng"
    aria-haspopup="menu"
    onClick={(event) => {
      const { left, bottom } = event.currentTarget.getBoundingClientRect();
      callCommand("showAppMenu", { x: toPixel(left), y: toPixel(bottom) });
    }}
  >
    {!compact && "Menu"}
  </Button>
);

const toPixel = (position: number) => Math.max(0, Math.round(position));
