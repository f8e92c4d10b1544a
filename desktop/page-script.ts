/** Functions of this code base that run inside a page. */

/**
 * The text that calls a function in a page. The function is sent by its source: it may use nothing from around it, and
 * its arguments are JSON values or functions of the same kind.
 */
export function pageScript<Args extends unknown[]>(run: (...args: Args) => unknown, ...args: Args) {
  const source = (value: unknown) =>
    typeof value === "function" ? `(${value})` : (JSON.stringify(value) ?? "undefined");
  return `(${run})(${args.map(source).join(", ")})`;
}
