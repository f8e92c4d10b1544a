/** What differs from build to build. `npm run package` puts its own values in the place of these. */
import packageJson from "../../package.json" with { type: "json" };

/** True in an installed build, false in a run from the sources. */
export const isPackaged = false;

export const appVersion = packageJson.version;

/** The folder that holds what an installed build brings besides its code. A run from the sources finds it by itself. */
export const resourcesPath: string | undefined = undefined;

/** The service that answers the AI work. */
export const backendAddress = "https://backend.lessora.invalid";

/** The folder with the feed of updates; ends in a slash. */
export const updateFeedAddress = "https://download.lessora.invalid/desktop/";

/** Its owner signs the releases. While there is none, no update is accepted. */
export const updatePublicKey = "";
