// biome-ignore-all lint/a11y/useSemanticElements: every row is a grid of its own, which the elements of a table cannot be.
// biome-ignore-all lint/a11y/useFocusableInteractive: rows and headers of a plain table are not interactive.
import "./Table.css";
import {
  Children,
  type ComponentProps,
  type CSSProperties,
  isValidElement,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from "react";
import { classes } from "./classes.ts";

/** `columns` is a grid template, such as "1fr 96px 160px"; all rows share it. */
export const Table = ({
  columns,
  label,
  className,
  style,
  ...rest
}: ComponentProps<"div"> & { columns: string; label: string }) => (
  <div
    {...rest}
    role="table"
    aria-label={label}
    className={classes("ui-table", className)}
    style={{ ...style, "--cols": columns } as CSSProperties}
  />
);

/** Words become column headers; for a header of another form pass an element with its own role. */
export const TableHead = ({ children }: { children?: ReactNode }) => (
  <div role="row" className="ui-table__head">
    {Children.map(Children.toArray(children), (child) =>
      isValidElement<{ role?: string }>(child) && child.props.role ? (
        child
      ) : (
        <div role="columnheader" className="ui-table__th">
          {child}
        </div>
      ),
    )}
  </div>
);

/** With `onClick` the whole row is one button; the controls inside it stay their own. */
export const TableRow = ({
  selected = false,
  onClick,
  onKeyDown,
  tabIndex,
  className,
  ...rest
}: ComponentProps<"div"> & { selected?: boolean }) => (
  <div
    {...rest}
    role="row"
    className={classes(
      "ui-table__row",
      onClick && "ui-table__row--clickable",
      selected && "ui-table__row--selected",
      className,
    )}
    aria-current={selected || undefined}
    tabIndex={tabIndex ?? (onClick ? 0 : undefined)}
    onClick={onClick && ((event) => isForRow(event) && onClick(event))}
    onKeyDown={(event) => {
      onKeyDown?.(event);
      if (onClick) pressRow(event);
    }}
  />
);

function isForRow({ target, currentTarget: row }: MouseEvent) {
  const control = (target as Element).closest("button, a, input, select, textarea, label, [tabindex]");
  return row.contains(target as Node) && (!control || control.contains(row));
}

function pressRow(event: KeyboardEvent<HTMLElement>) {
  if (event.defaultPrevented || event.target !== event.currentTarget) return;
  if (event.key !== "Enter" && event.key !== " ") return;
  event.preventDefault();
  event.currentTarget.click();
}

export const TableCell = ({ num = false, className, ...rest }: ComponentProps<"div"> & { num?: boolean }) => (
  <div {...rest} role="cell" className={classes("ui-table__cell", num && "ui-table__cell--num", className)} />
);

export const TableFoot = ({ className, ...rest }: ComponentProps<"div">) => (
  <div {...rest} role="row" className={classes("ui-table__foot", className)} />
);
