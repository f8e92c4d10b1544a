import "./Settings.css";
import { type ReactNode, useId } from "react";
import { classes } from "./classes.ts";
import { Infotip } from "./Infotip.tsx";

/** A group of settings, usage figures or facts: a heading over a box of rows. */
export function SettingsGroup({
  title,
  level = 3,
  children,
}: {
  title: ReactNode;
  level?: 2 | 3;
  children?: ReactNode;
}) {
  const id = useId();
  const Heading = `h${level}` as const;
  return (
    <section className="lx-st-group" aria-labelledby={id}>
      <Heading id={id} className="lx-st-group__title">
        {title}
      </Heading>
      <div className="lx-st-box">{children}</div>
    </section>
  );
}

/** An empty text counts as there: its line keeps its place until the words arrive. */
const isThere = (part: ReactNode) => part !== undefined && part !== null && part !== false;

export const SettingsRow = ({
  lead,
  name,
  tip,
  description,
  control,
}: {
  lead?: ReactNode;
  name?: ReactNode;
  tip?: string;
  description?: ReactNode;
  control?: ReactNode;
}) => (
  <div className="lx-st-row">
    {isThere(lead) && <div className="lx-st-row__lead">{lead}</div>}
    <div className="lx-st-row__text">
      {isThere(name) && (
        <div className="lx-st-row__name">
          {name} {isThere(tip) && <Infotip text={tip} />}
        </div>
      )}
      {isThere(description) && <div className="lx-st-row__description">{description}</div>}
    </div>
    {isThere(control) && <div className="lx-st-row__control">{control}</div>}
  </div>
);

/** One line of a `dl`. */
export const SettingsFact = ({
  name,
  total = false,
  children,
}: {
  name: ReactNode;
  total?: boolean;
  children?: ReactNode;
}) => (
  <div className={classes("lx-st-row", total && "lx-st-row--total")}>
    <dt className="lx-st-row__text">{name}</dt>
    <dd className="lx-st-row__control">{children}</dd>
  </div>
);
