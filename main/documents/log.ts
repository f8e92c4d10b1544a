/** How the work on documents logs a failure. */

export const errorName = (error: unknown) => (error instanceof Error ? error.name : "Error");

/** On the console, by ids, numbers and error names: never by any text of a document. */
export const logFailure = (what: string, ...facts: (string | number)[]) => console.error(`[Lessora] ${what}`, ...facts);
