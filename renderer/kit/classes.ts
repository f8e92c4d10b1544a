/** Joins class names and leaves out what is empty: `classes("ui-btn", busy && "ui-btn--busy")`. */
export const classes = (...names: unknown[]) =>
  names.filter((name): name is string => typeof name === "string" && name !== "").join(" ");
