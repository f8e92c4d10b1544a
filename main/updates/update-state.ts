import type { UpdateFailure, UpdateState } from "#core/app/update.ts";

/** Where the update stands: `ui` writes it, the interface reads a snapshot each time that `onChange` told of a change. */
export function createUpdateState({
  appVersion,
  enabled,
  onChange,
}: Pick<UpdateState, "appVersion" | "enabled"> & { onChange: () => void }) {
  const nothing = { version: null, percent: null, failure: null };
  let state: UpdateState = { appVersion, enabled, status: "idle", ...nothing };

  function change(fields: Partial<UpdateState>) {
    state = { ...state, ...fields };
    try {
      onChange();
    } catch {
      // An update goes on whether or not anybody can be told.
    }
  }

  return {
    snapshot: () => ({ ...state }),
    ui: {
      checking: () => change({ status: "checking", ...nothing }),
      current: () => change({ status: "current", ...nothing }),
      available: (version: string) => change({ status: "available", ...nothing, version }),
      downloading: (version: string) => change({ status: "downloading", version, percent: 0, failure: null }),
      progress: (percent: number) =>
        change({ status: "downloading", percent: Number.isFinite(percent) ? Math.min(Math.max(percent, 0), 100) : 0 }),
      downloaded: (version: string) => change({ status: "downloaded", version, percent: 100, failure: null }),
      failed: (failure: UpdateFailure) => change({ status: "error", ...nothing, failure }),
    },
  };
}
export type CurrentUpdate = ReturnType<typeof createUpdateState>;
