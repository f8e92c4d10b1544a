import "./Banner.css";
import type { ReactNode } from "react";
import { Icon, type IconName } from "./icons.tsx";

export type BannerTone = "error" | "warning" | "info" | "success";
const toneIcons: Record<BannerTone, IconName> = {
  error: "warning",
  warning: "warning",
  info: "info",
  success: "check",
};

/** Read aloud when it appears, unless `live` is false: for what was on the page from the start. */
export function Banner({
  tone,
  children,
  action,
  live = true,
}: {
  tone: BannerTone;
  children?: ReactNode;
  action?: ReactNode;
  live?: boolean;
}) {
  const role = tone === "error" ? "alert" : "status";
  return (
    <div
      ref={tone === "error" ? revealInDialog : undefined}
      className={`ui-banner ui-banner--${tone}`}
      role={live ? role : undefined}
    >
      <Icon name={toneIcons[tone]} size={16} />
      <div className="ui-banner__text">{children}</div>
      {action && <div className="ui-banner__action">{action}</div>}
    </div>
  );
}

/** A dialog's buttons stay in sight while it scrolls, so the refusal of one may appear where the teacher is not. */
function revealInDialog(banner: HTMLElement | null) {
  if (banner?.closest(".ui-modal") && getComputedStyle(banner).position !== "sticky")
    banner.scrollIntoView?.({ block: "nearest" });
}
