/** How the dialogs of the side panel save. */
import type { ProjectRow } from "#core/app/project.ts";
import type { CommandReply } from "#core/base/errors.ts";
import { useCommandAction } from "../../../shell/use-command-action.ts";

/** Awaits a command and shows its refusal in the panel. */
export type PanelRun = <Data>(call: Promise<CommandReply<Data>>) => Promise<CommandReply<Data>>;

export type PanelDialogProps = { project: ProjectRow; run: PanelRun; onClose: () => void };

/** The panel lies behind the dialog, so the dialog gets the sentence of a refusal too. */
export function usePanelWrite(run: PanelRun) {
  const action = useCommandAction();
  async function write(call: () => Promise<CommandReply<unknown>>, onSaved?: () => void) {
    if ((await action.run(() => run(call())))?.ok) onSaved?.();
  }
  return { busy: action.busy, error: action.error, write };
}
