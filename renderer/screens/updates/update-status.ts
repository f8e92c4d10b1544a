/** What the state of the updater means on the screen. */
import type { UpdateState } from "#core/app/update.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { updateTexts } from "../../texts/update-texts.ts";

/** Null: there is nothing to say yet. */
export function UpdateStatusText({ enabled, status, version, percent, failure }: UpdateState) {
  if (!enabled) return appTexts.updateUnavailable;
  switch (status) {
    case "idle":
      return null;
    case "checking":
      return updateTexts.checking;
    case "current":
      return updateTexts.latest;
    case "available":
      return updateTexts.available(version ?? "");
    case "downloading":
      return updateTexts.downloading(version ?? "", percent ?? 0);
    case "downloaded":
      return updateTexts.downloaded(version ?? "");
    case "error":
      return updateTexts.failed[failure ?? "check"];
  }
}

/** How far the teacher sent the dialog away: until the download has ended, or until the application starts again. */
export type HiddenUpdate = "downloading" | "all" | null;

export type UpdateDialogPanel = "available" | "downloading" | "downloaded" | "failed";

/** What the dialog shows, if anything. `acted`: the teacher started a step in it. */
export function updateDialogState(
  { status, failure }: Pick<UpdateState, "status" | "failure">,
  hidden: HiddenUpdate,
  acted: boolean,
): UpdateDialogPanel | null {
  if (hidden === "all") return null;
  if (status === "available" || status === "downloading") return hidden ? null : status;
  if (status === "downloaded") return status;
  return status === "error" && acted && failure !== null && failure !== "check" ? "failed" : null;
}
