/** How the dialogs of the side panel save. */
import type { ProjectRow } from "#core/app/project.ts";
import type { ProjectSpaceView } from "#core/assistant/project-space.ts";
import type { CommandReply } from "#core/base/errors.ts";
import { useCommandAction, useUntouched } from "../../../shell/use-command-action.ts";

/** Awaits a change, and shows what it made of the project's space, or its refusal, in the panel. */
export type PanelRun = (call: Promise<CommandReply<ProjectSpaceView>>) => Promise<CommandReply<ProjectSpaceView>>;

export type PanelDialogProps = { project: ProjectRow; run: PanelRun; onClose: () => void };

/** The panel lies behind the dialog, so the dialog gets the sentence of a refusal too. */
export function usePanelWrite(run: PanelRun, edited: unknown) {
  const action = useCommandAction();
  const isUntouched = useUntouched(edited);
  async function write(call: () => Promise<CommandReply<ProjectSpaceView>>, onSaved?: () => void) {
    const reply = await action.run(() => run(call()));
    if (reply?.ok && isUntouched()) onSaved?.();
    return reply;
  }
  return { busy: action.busy, error: action.error, write };
}
