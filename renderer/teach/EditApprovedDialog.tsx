import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { teachCheckTexts } from "../texts/teach-check-texts.ts";

/** Asks before a change makes a new draft of the approved version `seq`. */
export const EditApprovedDialog = ({
  seq,
  ...dialog
}: {
  seq: number;
  confirmLabel: string;
  onConfirm: () => void;
  onCancel: () => void;
}) => <ConfirmDialog {...dialog} title="Sửa phiên bản đã duyệt" message={teachCheckTexts.editApproved(`v${seq}`)} />;
