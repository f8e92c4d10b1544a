import "./ActionBox.css";
import type { ReactNode } from "react";
import { Banner } from "../../kit/Banner.tsx";
import { Icon, type IconName } from "../../kit/icons.tsx";

/** The form that the cards of an answer share: what is offered, its buttons, and why it did not work. */
export const ActionBox = ({
  icon,
  head,
  meta,
  warning,
  children,
}: {
  icon: IconName;
  head: string;
  meta: string | null;
  warning: string | null;
  children: ReactNode;
}) => (
  <div className="lx-as-card">
    <span className="lx-as-card__icon">
      <Icon name={icon} />
    </span>
    <div className="lx-as-card__text">
      <p className="lx-as-card__head">{head}</p>
      {meta && <p>{meta}</p>}
    </div>
    <div className="lx-as-card__actions">{children}</div>
    {warning && <Banner tone="warning">{warning}</Banner>}
  </div>
);
