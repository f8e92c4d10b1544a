/*
 * Asks for confirmation before a project is deleted, naming it and the number of artifacts that go
 * with it. Confirming sends deleteProject; a refusal keeps the dialog open with its reason, and
 * success leaves closing to the parent through onDeleted.
 */
import { useState } from "react";
import type { ProjectImpact, ProjectRow } from "#core/app/project.ts";
import { ConfirmDialog } from "../../kit/ConfirmDialog.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { forgetUnsavedWork } from "../../shell/unsaved-work.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { errorMessage } from "../../texts/error-messages.ts";

export function DeleteProjectDialog({
  project: { id, name },
  impact,
  onCancel,
  onDeleted,
}: {
  project: ProjectRow;
  impact: ProjectImpact;
  onCancel: () => void;
  onDeleted: () => void;
}) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function confirm() {
    setBusy(true);
    setError(null);
    // The name that the teacher sees here: a project that changed meanwhile is not deleted.
    const reply = await callCommand("deleteProject", { id, confirmName: name });
    if (reply.ok) {
      // Runs before onDeleted, so that no unsaved work is still held for this id when the parent
      // moves on.
      forgetUnsavedWork(id);
      return onDeleted();
    }
    // Cleared on a refusal alone, which makes another try possible.
    setBusy(false);
    setError(errorMessage(reply.code, reply));
  }

  return (
    <ConfirmDialog
      title="Xoá dự án"
      message={appMessages.deleteProjectConfirm({ ten: name, hienVat: impact.artifacts })}
      confirmLabel="Xoá"
      tone="danger"
      busy={busy}
      error={error}
      onConfirm={confirm}
      onCancel={onCancel}
    />
  );
}
