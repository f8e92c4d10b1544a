/**
 * How much the assistant may be told with one message. The main process trims by these measures before it sends, and
 * the request's record checks them.
 */

import { jsonUtf8Size } from "../base/byte-size.ts";
import type { ChatDocument, ContextItem } from "./context.ts";

/** Bounds the facts of the screens; and facts and documents together, unless a document is sent whole. */
export const CONTEXT_MAX_BYTES = 24 * 1024;
export const WHOLE_TEXT_MAX_BYTES = 700 * 1024;

export const contextSize = (items: readonly ContextItem[], documents: readonly ChatDocument[] = []) =>
  jsonUtf8Size(items) + (documents.length > 0 ? jsonUtf8Size(documents) : 0);

export const contextBudgetBytes = (documents: readonly ChatDocument[] = []) =>
  documents.some((document) => document.toanVan) ? WHOLE_TEXT_MAX_BYTES : CONTEXT_MAX_BYTES;
