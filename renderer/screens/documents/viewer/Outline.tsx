/*
 * A labelled navigation column is drawn around entries that the tabs pass in as children. The
 * entries hold no state: the caller says which one is current and reacts to onChoose.
 */
import "./Outline.css";
import { type ReactNode, useId } from "react";
import { classes } from "../../../kit/classes.ts";
import { sourceTexts } from "../../../texts/source-texts.ts";

/**
 * Caps data-level only: level 9 is written as 6, level 3 stays 3.
 */
const DEEPEST_INDENT = 6;

/** The left column of both tabs. `note` stands in for a list that has no entries. */
export function Outline({ note, children }: { note?: ReactNode; children: ReactNode }) {
  const titleId = useId();
  return (
    <nav className="lx-viewer__column lx-outline" aria-labelledby={titleId}>
      <h3 id={titleId}>{sourceTexts.outline}</h3>
      {note ? <p className="lx-viewer__note">{note}</p> : <ul>{children}</ul>}
    </nav>
  );
}

/**
 * The children come after the button, not inside it, because a control such as a switch may not be
 * nested in a button.
 */
export const OutlineEntry = ({
  name,
  level = 1,
  isCurrent,
  onChoose,
  children,
}: {
  name: string;
  level?: number;
  isCurrent: boolean;
  onChoose: () => void;
  children?: ReactNode;
}) => (
  <li
    className={classes("lx-outline__entry", isCurrent && "lx-outline__entry--current")}
    data-level={Math.min(level, DEEPEST_INDENT)}
  >
    <button
      type="button"
      className="lx-outline__name"
      title={name}
      aria-current={isCurrent || undefined}
      onClick={onChoose}
    >
      <span>{name}</span>
    </button>
    {children}
  </li>
);
