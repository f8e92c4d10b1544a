import { Fragment, type ReactNode } from "react";

/** Draws a list whose items have no identity but their place: the runs of a text, the cells of a row. */
export const inPlace = <Item,>(items: readonly Item[], view: (item: Item, index: number) => ReactNode) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: see above
  items.map((item, index) => <Fragment key={index}>{view(item, index)}</Fragment>);
