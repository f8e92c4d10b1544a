/**
 * The content policy of the page forbids generated code, so zod must do without. `main.tsx` imports this module before
 * all others, so that it holds for every schema.
 */
import { z } from "zod";

z.config({ jitless: true });
