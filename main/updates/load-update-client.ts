import { join } from "node:path";
import type { AppCore } from "../host/app-core.ts";
import { updatePublicKey } from "../host/build-settings.ts";
import { installRelease } from "./install-release.ts";
import type { FeedListener } from "./update-client.ts";

/** Makes the client of this installation. Its code is loaded then, not with the application. */
export const loadUpdateClient =
  ({ appVersion, paths }: Pick<AppCore, "appVersion" | "paths">) =>
  async (feed: FeedListener) =>
    (await import("./update-client.ts")).UpdateClient({
      ...feed,
      appVersion,
      publicKey: updatePublicKey,
      folder: join(paths.userData, "cache", "updates"),
      install: installRelease,
    });
