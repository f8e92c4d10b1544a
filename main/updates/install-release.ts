/**
 * Replaces the installed program by the one in the file, which was checked just before, and quits the application. What
 * fails after that was begun is told to `onError`. The teacher may ask again before the application has quit.
 */
export type InstallRelease = (file: string, onError: () => void) => Promise<void>;

/** Refuses: a build that runs from its sources has no installed program to replace. */
export const installRelease: InstallRelease = async () => {
  throw new Error("this build has no installer");
};
