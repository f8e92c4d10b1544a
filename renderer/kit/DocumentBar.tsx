/*
 * Lays out a header in two rows: first the tile for the `kind`, the page's `h1` with its status
 * and meta text, the tools and the primary action; then the children, if there are any. It keeps
 * no state, and the optional parts with a wrapper leave that out too when they are empty.
 */
import "./DocumentBar.css";
import type { ReactNode, Ref } from "react";
import { classes } from "./classes.ts";
import type { IconName } from "./icons.tsx";
import { Tile, type TileAccent } from "./Tile.tsx";

export type DocumentKind = "exam" | "lesson" | "deck" | "research";

/**
 * The `Record` type makes a new kind fail to compile until it has a tile here.
 */
export const documentKindTiles: Record<DocumentKind, { icon: IconName; accent: TileAccent }> = {
  exam: { icon: "exam", accent: "brand" },
  lesson: { icon: "lesson", accent: "teal" },
  deck: { icon: "slides", accent: "coral" },
  research: { icon: "research", accent: "green" },
};

/** Heads every screen on which a document is made. The steps, when there are any, are its children. */
export const DocumentBar = ({
  kind,
  title,
  titleRef,
  titleClassName,
  status,
  meta,
  tools,
  primary,
  children,
}: {
  kind: DocumentKind;
  /**
   * Repeated as a tooltip only when it is a string, as an attribute cannot hold other nodes.
   */
  title: ReactNode;
  /**
   * Lets a caller move the focus to the heading, whose `tabIndex` of -1 allows that while Tab
   * passes it by.
   */
  titleRef?: Ref<HTMLHeadingElement>;
  titleClassName?: string;
  status?: ReactNode;
  meta?: ReactNode;
  tools?: ReactNode;
  primary?: ReactNode;
  children?: ReactNode;
}) => (
  <header className="lx-doc-bar">
    <div className="lx-doc-bar__main">
      <Tile {...documentKindTiles[kind]} />
      <div className="lx-doc-bar__text">
        <div className="lx-doc-bar__heading">
          <h1
            ref={titleRef}
            className={classes("lx-doc-bar__title", titleClassName)}
            title={typeof title === "string" ? title : undefined}
            tabIndex={-1}
          >
            {title}
          </h1>
          {status}
        </div>
        {meta && <p className="lx-doc-bar__meta">{meta}</p>}
      </div>
      {tools && <div className="lx-doc-bar__tools">{tools}</div>}
      {primary}
    </div>
    {children && <div className="lx-doc-bar__steps">{children}</div>}
  </header>
);
