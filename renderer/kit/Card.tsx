/*
 * Lays out a box with an optional header and a body that can be folded away. Whether it is open is
 * kept here: `defaultOpen` sets only the first state, and later changes to it have no effect.
 * Folding hides the body without unmounting it, so the children keep their state. One generated id
 * ties the title to the box and the toggle to the body.
 */
import "./Card.css";
import { type ComponentProps, type ReactNode, useId, useState } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./icons.tsx";

/** `summary` stands in for the subtitle while the card is closed. */
export function Card({
  title,
  subtitle,
  actions,
  as: Element = "section",
  headingLevel = 2,
  collapsible = false,
  defaultOpen = true,
  summary,
  className,
  children,
  "aria-labelledby": labelledBy,
  ...rest
}: Omit<ComponentProps<"section">, "title"> & {
  title?: ReactNode;
  subtitle?: ReactNode;
  actions?: ReactNode;
  as?: "section" | "article" | "aside" | "div" | "form" | "li";
  headingLevel?: 2 | 3;
  /**
   * Needs a `title`, because the toggle is drawn inside the heading.
   */
  collapsible?: boolean;
  defaultOpen?: boolean;
  summary?: ReactNode;
}) {
  const [open, setOpen] = useState(defaultOpen);
  const id = useId();
  // Names the box only when that is a `section` with a title; otherwise the caller's
  // `aria-labelledby` is passed on.
  const titleId = `${id}-title`;
  const bodyId = `${id}-body`;
  // A card that is not collapsible counts as open, even with `defaultOpen` false.
  const closed = collapsible && !open;
  const Heading = `h${headingLevel}` as const;
  // A closed card without a summary keeps its subtitle.
  const underline = (closed && summary) || subtitle;
  // The elements differ in attributes that no caller passes here; one type for all keeps the properties plain.
  const Box = Element as "section";

  return (
    <Box
      {...rest}
      className={classes("ui-card", closed && "ui-card--closed", className)}
      aria-labelledby={title && Element === "section" ? titleId : labelledBy}
    >
      {(title || actions) && (
        <header className="ui-card__header">
          <div className="ui-card__heading">
            {title && (
              <Heading id={titleId} className="ui-card__title">
                {collapsible ? (
                  <button
                    type="button"
                    className="ui-card__toggle"
                    aria-expanded={open}
                    aria-controls={bodyId}
                    onClick={() => setOpen(!open)}
                  >
                    <Icon name="chevron-right" size={16} />
                    {title}
                  </button>
                ) : (
                  title
                )}
              </Heading>
            )}
            {underline && (
              <p className={classes("ui-card__subtitle", collapsible && "ui-card__subtitle--indented")}>{underline}</p>
            )}
          </div>
          {actions && <div className="ui-card__actions">{actions}</div>}
        </header>
      )}
      <div id={bodyId} className="ui-card__body" hidden={closed}>
        {children}
      </div>
    </Box>
  );
}
