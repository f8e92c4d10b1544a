/** Offers a new version of the application. `paused` keeps it away for a while. */
export const UpdateDialog = (_: { paused?: boolean }) => null;

/** The installed version, in the settings. */
export const UpdateSection = () => null;
