import { join } from "node:path";
import { resourcesPath } from "./build-settings.ts";

/** Where a file or folder lies that Vite has built. An installed build has them in its resources. */
export const builtPage = (path: string) => join(resourcesPath ?? join(import.meta.dirname, "../.."), "dist", path);
