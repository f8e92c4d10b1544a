/** The ids of projects, artifacts, versions, documents and bundles, as the store writes them. */
import { z } from "zod";
import { DOCUMENT_ID_PATTERN } from "#core/documents/reading.ts";

/** A UUID in lower case. */
export const StoreId = z.string().regex(new RegExp(`^${DOCUMENT_ID_PATTERN}$`));
