/** How the dialogs of the side panel save. */
import { useRef } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import type { ProjectSpaceView } from "#core/assistant/project-space.ts";
import type { CommandReply } from "#core/base/errors.ts";
import { useCommandAction } from "../../../shell/use-command-action.ts";

/** Awaits a change, and shows what it made of the project's space, or its refusal, in the panel. */
export type PanelRun = (call: Promise<CommandReply<ProjectSpaceView>>) => Promise<CommandReply<ProjectSpaceView>>;

export type PanelDialogProps = { project: ProjectRow; run: PanelRun; onClose: () => void };

/**
 * The panel lies behind the dialog, so the dialog gets the sentence of a refusal too. It counts as saved when `edited` is
 * still what it was at the press: words that were typed since are yet to be saved.
 */
export function usePanelWrite(run: PanelRun, edited: unknown) {
  const action = useCommandAction();
  const newest = useRef(edited);
  newest.current = edited;
  async function write(call: () => Promise<CommandReply<ProjectSpaceView>>, onSaved?: () => void) {
    const reply = await action.run(() => run(call()));
    if (reply?.ok && newest.current === edited) onSaved?.();
    return reply;
  }
  return { busy: action.busy, error: action.error, write };
}
