/** The refusal of the main process's services is the one that the document worker throws too. */
export { CodedError } from "#core/base/coded-error.ts";
